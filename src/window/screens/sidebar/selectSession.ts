import type { CoworkSessionSummary } from '@shared/cowork/records';
import { agentService } from '@window/services/agents';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { isTextEditingActive } from '@window/services/shortcuts/textEditing';
import { CoworkUiEvent, raiseWindowEvent, showErrorToast } from '@window/services/windowEvents';
import { store } from '@window/state/store';
import { agentIdOf } from './tree/state/taskNode';

let selectedLast: string;

/** Opens a task, whichever agent it belongs to. */
export async function handleSelectSession(
  session: Pick<CoworkSessionSummary, 'id'> & { agentId?: string },
  onShowCowork: () => void,
): Promise<void> {
  const agentId = agentIdOf(session);
  selectedLast = session.id;
  /** Whether the user has opened another task or the page for a new one meanwhile. */
  const isLeft = () => selectedLast !== session.id || store.getState().cowork.sessionNavigationTargetId !== session.id;
  try {
    if (agentId !== store.getState().agent.currentAgentId) {
      agentService.switchAgent(agentId, { targetSessionId: session.id });
      await coworkService.loadSessions(agentId);
      if (isLeft()) return;
    }
    onShowCowork();
    const opened = await coworkService.loadSession(session.id);
    if (!opened) showErrorToast(t('taskOpenFailed'));
    else if (opened.id === session.id) focusComposer();
  } catch (error) {
    console.error(`Failed to open session ${session.id}:`, error);
    showErrorToast(t('taskOpenFailed'));
  } finally {
    coworkService.finishSessionNavigation(session.id);
  }
}

/** After a double click, which renames the task, the title field keeps the focus. */
function focusComposer(): void {
  setTimeout(() => {
    if (!isTextEditingActive()) raiseWindowEvent(CoworkUiEvent.FocusInput, { clear: false });
  });
}

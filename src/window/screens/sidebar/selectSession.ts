import type { CoworkSessionSummary } from '@shared/cowork/records';
import { agentService } from '@window/services/agents';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { showErrorToast } from '@window/services/windowEvents';
import { store } from '@window/state/store';
import { agentIdOf } from './tree/state/taskNode';

let latestSelection = 0;

/** Opens a task, whichever agent it belongs to. */
export async function handleSelectSession(
  session: Pick<CoworkSessionSummary, 'id'> & { agentId?: string },
  onShowCowork: () => void,
): Promise<void> {
  const agentId = agentIdOf(session);
  latestSelection += 1;
  const selection = latestSelection;
  /** The user has chosen another task or the page for a new one meanwhile. */
  const isLeft = () =>
    selection !== latestSelection || store.getState().cowork.sessionNavigationTargetId !== session.id;
  try {
    if (agentId !== store.getState().agent.currentAgentId) {
      agentService.switchAgent(agentId, { targetSessionId: session.id });
      await coworkService.loadSessions(agentId);
      if (isLeft()) return;
    }
    onShowCowork();
    if (!(await coworkService.loadSession(session.id))) showErrorToast(t('taskOpenFailed'));
  } catch (error) {
    console.error(`Failed to open session ${session.id}:`, error);
    showErrorToast(t('taskOpenFailed'));
  } finally {
    coworkService.finishSessionNavigation(session.id);
  }
}

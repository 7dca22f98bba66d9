/*
 * Carries out what the user does to an agent in the tree and reports each action to analytics.
 * Pinning and deleting wait for the service, report the outcome and show a toast on failure.
 * Creating a task instead works synchronously on the window's state and does not wait for the
 * switch of agent.
 */
import { agentService } from '@window/services/agents';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { CoworkUiEvent, raiseWindowEvent, showErrorToast } from '@window/services/windowEvents';
import { CoworkCollaborationMode, coworkSlice, HOME_DRAFT_KEY } from '@window/state/cowork';
import { store } from '@window/state/store';
import { flushSync } from 'react-dom';
import { switchToAgent } from '../../agents';
import { getAgentType, reportSidebarAction, resultOf } from '../analytics';
import type { AgentSidebarAgentNode } from './state/agentLists';

/**
 * The type comes from the id, and the id itself is not part of the report.
 */
const agentParams = ({ id, isExpanded, pinned }: AgentSidebarAgentNode) => ({
  agentType: getAgentType(id),
  isExpanded,
  isPinned: pinned,
});

export const reportAgentMenuOpen = (agent: AgentSidebarAgentNode) =>
  reportSidebarAction('agent_menu_open', agentParams(agent));

export function createAgentTask(agent: AgentSidebarAgentNode, onShowCowork: () => void): void {
  reportSidebarAction('agent_create_task', agentParams(agent));
  // The field has to be there at once, before the agent's tasks: whoever goes on typing would lose the first letters.
  flushSync(() => {
    // Not awaited, since flushSync covers only updates made synchronously inside its callback;
    // whatever the switch does later is rendered on its own.
    void switchToAgent(agent.id);
    coworkService.clearSession({ restoreAgentSkills: true });
    const mode = CoworkCollaborationMode.Default;
    store.dispatch(coworkSlice.actions.setDraftCollaborationMode({ draftKey: HOME_DRAFT_KEY, mode }));
    onShowCowork();
  });
  // Raised after flushSync has rendered the view, so that the input field can already be there to
  // take the focus.
  raiseWindowEvent(CoworkUiEvent.FocusInput, { clear: false, resetCollaborationMode: true });
}

export async function toggleAgentPinned(agent: AgentSidebarAgentNode): Promise<void> {
  const targetPinned = !agent.pinned;
  const isChanged = !!(await agentService.updateAgent(agent.id, { pinned: targetPinned }));
  // The node is the one passed in, so isPinned is the state before the change: pinning reports
  // isPinned false and targetPinned true.
  const { agentType, isPinned } = agentParams(agent);
  reportSidebarAction('agent_pin_toggle', { agentType, isPinned, targetPinned, result: resultOf(isChanged) });
  if (!isChanged) showErrorToast(t('agentPinFailed'));
}

/** Returns whether the agent is gone. Its sessions go with it. */
export async function deleteAgent(agent: AgentSidebarAgentNode): Promise<boolean> {
  const isDeleted = await agentService.deleteAgent(agent.id);
  const { agentType, isPinned } = agentParams(agent);
  const result = resultOf(isDeleted);
  // The outcome is in the event name as well as in the result field.
  reportSidebarAction(isDeleted ? 'agent_delete_success' : 'agent_delete_failed', { agentType, isPinned, result });
  if (!isDeleted) showErrorToast(t('agentDeleteFailed'));
  return isDeleted;
}

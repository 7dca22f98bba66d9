import { agentService } from '@window/services/agents';
import { coworkService } from '@window/services/cowork';
import { t } from '@window/services/i18n';
import { CoworkUiEvent, raiseWindowEvent, showErrorToast } from '@window/services/windowEvents';
import { CoworkCollaborationMode, coworkSlice, HOME_DRAFT_KEY } from '@window/state/cowork';
import { store } from '@window/state/store';
import { getAgentType, reportSidebarAction, resultOf } from '../analytics';
import type { AgentSidebarAgentNode } from './state/agentLists';

const agentParams = ({ id, isExpanded, pinned }: AgentSidebarAgentNode) => ({
  agentType: getAgentType(id),
  isExpanded,
  isPinned: pinned,
});

export const reportAgentMenuOpen = (agent: AgentSidebarAgentNode) =>
  reportSidebarAction('agent_menu_open', agentParams(agent));

/** Without its tasks the agent can still begin a new one. */
export async function switchToAgent(agentId: string): Promise<void> {
  if (agentId === store.getState().agent.currentAgentId) return;
  agentService.switchAgent(agentId);
  await coworkService.loadSessions(agentId).catch(error => console.error('Failed to load sessions:', error));
}

export async function createAgentTask(agent: AgentSidebarAgentNode, onShowCowork: () => void): Promise<void> {
  reportSidebarAction('agent_create_task', agentParams(agent));
  await switchToAgent(agent.id);
  coworkService.clearSession({ restoreAgentSkills: true });
  const mode = CoworkCollaborationMode.Default;
  store.dispatch(coworkSlice.actions.setDraftCollaborationMode({ draftKey: HOME_DRAFT_KEY, mode }));
  onShowCowork();
  setTimeout(() => raiseWindowEvent(CoworkUiEvent.FocusInput, { clear: false, resetCollaborationMode: true }));
}

export async function toggleAgentPinned(agent: AgentSidebarAgentNode): Promise<void> {
  const targetPinned = !agent.pinned;
  const isChanged = !!(await agentService.updateAgent(agent.id, { pinned: targetPinned }));
  const { agentType, isPinned } = agentParams(agent);
  reportSidebarAction('agent_pin_toggle', { agentType, isPinned, targetPinned, result: resultOf(isChanged) });
  if (!isChanged) showErrorToast(t('agentPinFailed'));
}

import { agentService } from '@window/services/agents';
import { coworkService } from '@window/services/cowork';
import { store } from '@window/state/store';

/** Without its tasks the agent can still begin a new one. */
export async function switchToAgent(agentId: string): Promise<void> {
  if (agentId === store.getState().agent.currentAgentId) return;
  agentService.switchAgent(agentId);
  await coworkService.loadSessions(agentId).catch(error => console.error('Failed to load sessions:', error));
}

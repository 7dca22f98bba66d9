/*
 * Sends the window's agent requests over the desktop bridge and mirrors the answers in the store.
 * Most calls run through `attempt`, which logs a rejection and gives undefined, and the calling
 * method turns that into its own empty value. Agents from the bridge pass through `toAgentSummary`
 * before they enter the store, so readers there find filled-in defaults. Switching the current
 * agent also closes the open session and resets the skills of the home draft, which is why
 * deletion of the current agent goes through `switchAgent` too.
 */
import {
  AgentId,
  type AgentLegacyIdentityCleanupResult,
  AgentLegacyIdentityCleanupStatus,
} from '@shared/agents/constants';
import type { CoworkAgent, CreateAgentRequest, PresetAgentTemplate, UpdateAgentRequest } from '@shared/cowork/records';
import { errorText } from '@shared/errorText';
import { type AgentSummary, agentSlice } from '@window/state/agentSlice';
import { coworkSlice } from '@window/state/cowork';
import { modelSlice } from '@window/state/modelSlice';
import { store } from '@window/state/store';
import { loadSessions } from '../cowork/sessions/list';
import { abandonOpening } from '../cowork/sessions/load';
import { forgetHomeFolder } from '../homeFolders';
import { activateCurrentAgentSkills } from './skills';

const agentActions = agentSlice.actions;

/** The window's requests about agents. Failures are logged and return an empty result. */
export const agentService = {
  async loadAgents(): Promise<void> {
    store.dispatch(agentActions.setLoading(true));
    await attempt('Failed to load agents:', async () => replaceAgents(await window.desktopBridge.agents.list()));
    // Runs after a failure as well, since `attempt` does not rethrow; otherwise the loading flag
    // would stay set.
    store.dispatch(agentActions.setLoading(false));
  },

  async createAgent(request: CreateAgentRequest): Promise<CoworkAgent | null> {
    const create = async () => addToState(await window.desktopBridge.agents.create(request));
    return (await attempt('Failed to create agent:', create)) ?? null;
  },

  async updateAgent(id: string, updates: UpdateAgentRequest): Promise<CoworkAgent | null> {
    const update = async () => {
      const agent = await window.desktopBridge.agents.update(id, updates);
      if (!agent) return null;
      // Must be read before the dispatch below, because afterwards the store no longer tells which
      // folder the agent had.
      const before = store.getState().agent.agents.find(agent => agent.id === id);
      // The store keeps a missing folder as an empty string, so the answer is brought to that form
      // first. Without it, undefined against '' would count as a change.
      if (before && before.workingDirectory !== (agent.workingDirectory ?? '')) forgetHomeFolder(id);
      // These two fields are taken out, so an update never passes them to the store.
      const { isDefault: _isDefault, source: _source, ...changed } = toAgentSummary(agent);
      store.dispatch(agentActions.updateAgent({ id, updates: changed }));
      // Looks for the key and not its value, so an update that empties the list counts too. It has
      // to follow the dispatch, as the skills are read back from the store.
      if ('skillIds' in updates && store.getState().agent.currentAgentId === id) activateCurrentAgentSkills();
      return agent;
    };
    return (await attempt('Failed to update agent:', update)) ?? null;
  },

  async reorderAgents(agentIds: string[]): Promise<boolean> {
    // The list that the bridge answers with replaces the stored one, not the order that was asked
    // for. Without a list the result is false and the store stays as it was.
    const reorder = async () => replaceAgents(await window.desktopBridge.agents.reorder(agentIds));
    return (await attempt('Failed to reorder agents:', reorder)) ?? false;
  },

  /** The default agent cannot be deleted; it takes the place of a deleted one that was on screen. */
  async deleteAgent(id: string): Promise<boolean> {
    // Read before the removal, so that it does not depend on what the removal does to the current
    // agent.
    const wasCurrent = store.getState().agent.currentAgentId === id;
    // A rejection and a false answer both stop here, before any local state has changed.
    if (!(await attempt('Failed to delete agent:', () => window.desktopBridge.agents.delete(id)))) return false;
    forgetHomeFolder(id);
    store.dispatch(agentActions.removeAgent(id));
    store.dispatch(modelSlice.actions.clearAgentSelectedModel(id));
    if (wasCurrent) {
      agentService.switchAgent(AgentId.Main);
      // Has its own `attempt`, so a failure to load sessions does not make the finished deletion
      // look failed.
      await attempt('Failed to load the sessions of the default agent:', () => loadSessions(AgentId.Main));
    }
    return true;
  },

  /** Closes the open session. The caller loads the new agent's sessions. */
  switchAgent(agentId: string, { targetSessionId }: { targetSessionId?: string } = {}): void {
    abandonOpening();
    store.dispatch(agentActions.setCurrentAgentId(agentId));
    const navigation = targetSessionId ? { sessionNavigationTargetId: targetSessionId } : undefined;
    store.dispatch(coworkSlice.actions.clearCurrentSession(navigation));
    // Comes after `setCurrentAgentId`, because it looks up the skills of whichever agent is
    // current in the store.
    activateCurrentAgentSkills();
  },

  async getPresets(): Promise<PresetAgentTemplate[]> {
    return (await attempt('Failed to get presets:', () => window.desktopBridge.agents.presets())) ?? [];
  },

  async getPresetTemplates(): Promise<PresetAgentTemplate[]> {
    const templates = () => window.desktopBridge.agents.presetTemplates();
    return (await attempt('Failed to get preset agent templates:', templates)) ?? [];
  },

  async addPreset(presetId: string): Promise<CoworkAgent | null> {
    const add = async () => addToState(await window.desktopBridge.agents.addPreset(presetId));
    return (await attempt('Failed to add preset agent:', add)) ?? null;
  },

  /** Earlier versions wrote the identity of an agent into a file of its workspace. */
  async cleanupLegacyIdentityBlock(agentId: string): Promise<AgentLegacyIdentityCleanupResult> {
    // `Partial` makes the method optional for the type checker, so that a bridge without it can be
    // answered with a failed status instead of a TypeError.
    const { cleanupLegacyIdentityBlock: cleanUp } = window.desktopBridge.agents as Partial<
      typeof window.desktopBridge.agents
    >;
    const failed = (error: string) => ({ status: AgentLegacyIdentityCleanupStatus.Failed, error });
    if (!cleanUp) return failed('Agent legacy identity cleanup API is unavailable');
    try {
      // The `await` keeps a rejection inside this `try`; a bare return would let it pass the
      // catch.
      return await cleanUp(agentId);
    } catch (error) {
      console.warn('Failed to clean legacy agent identity block:', error);
      return failed(errorText(error));
    }
  },
};

/**
 * Undefined stands for failure. Callers replace it with `??`, so a false or null that the bridge
 * itself answers passes through unchanged.
 */
async function attempt<Answer>(failure: string, ask: () => Promise<Answer>): Promise<Answer | undefined> {
  try {
    return await ask();
  } catch (error) {
    console.error(failure, error);
    return undefined;
  }
}

/** Returns false when the list could not be loaded. */
function replaceAgents(agents: CoworkAgent[] | undefined): boolean {
  // An empty list is truthy, so it clears the agents and counts as success.
  if (agents) store.dispatch(agentActions.setAgents(agents.map(toAgentSummary)));
  return !!agents;
}

function addToState(agent: CoworkAgent | null | undefined): CoworkAgent | null {
  if (!agent) return null;
  store.dispatch(agentActions.addAgent(toAgentSummary(agent)));
  return agent;
}

/**
 * Optional fields get defaults through `??`, which keeps real values such as a `pinOrder` of 0.
 */
function toAgentSummary(agent: CoworkAgent): AgentSummary {
  const { id, name, description, icon, enabled, isDefault, source } = agent;
  return {
    id,
    name,
    description,
    icon,
    enabled,
    isDefault,
    source,
    model: agent.model ?? '',
    workingDirectory: agent.workingDirectory ?? '',
    pinned: agent.pinned ?? false,
    pinOrder: agent.pinOrder ?? null,
    sortOrder: agent.sortOrder ?? null,
    skillIds: agent.skillIds ?? [],
    subagentAllowAgentIds: agent.subagentAllowAgentIds ?? [],
  };
}

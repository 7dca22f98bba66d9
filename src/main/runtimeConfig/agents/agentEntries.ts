/*
 * Translates stored agents into entries for the runtime's configuration. The managed list drops
 * the main agent, disabled agents and unusable ids, then builds each remaining entry with its own
 * workspace. Optional settings are left out entirely when they are empty, so an entry holds only
 * what the agent really sets.
 */
import path from 'node:path';
import { isDesignedAgentAvatarIcon } from '@shared/agents/avatars';
import { AgentId } from '@shared/agents/constants';
import { isValidAgentId } from '@shared/cowork/agentId';
import type { CoworkAgent } from '@shared/cowork/records';
import type { AgentConfig } from '@shared/runtime';
import { getAgentWorkspacePath } from '../workspace/paths';
import { type ProviderModelCatalog, resolveQualifiedAgentModelRef } from './agentModelRefs';

export type AgentEntryInput = Pick<
  CoworkAgent,
  'id' | 'name' | 'icon' | 'isDefault' | 'enabled' | 'model' | 'skillIds' | 'subagentAllowAgentIds' | 'workingDirectory'
>;

/** Builds an entry of `agents.list`. An agent without a usable model gets the default one. */
export function buildAgentEntry(
  agent: AgentEntryInput,
  fallbackPrimaryModel: string,
  options: { availableProviders?: ProviderModelCatalog; workspace?: string } = {},
): AgentConfig {
  const { availableProviders = {}, workspace } = options;
  const model = resolveQualifiedAgentModelRef({ agentModel: agent.model, availableProviders });
  // The icon field can hold the name of a drawn avatar, which isn't an emoji and must not be
  // passed on as one.
  const emoji = isDesignedAgentAvatarIcon(agent.icon) ? '' : agent.icon;
  const subagents = buildSubagentConfig(agent);
  // A blank directory has to be left out, because path.resolve would turn an empty text into the
  // directory of this process.
  const cwd = agent.workingDirectory.trim();
  // Spreading false, an empty text or undefined adds no key, which is how unset options disappear.
  return {
    id: agent.id,
    ...(agent.isDefault && { default: true }),
    ...(agent.name && { name: agent.name }),
    ...((agent.name || emoji) && { identity: { ...(agent.name && { name: agent.name }), ...(emoji && { emoji }) } }),
    ...(agent.skillIds.length > 0 && { skills: agent.skillIds }),
    ...(subagents && { subagents }),
    ...(workspace && { workspace }),
    ...(cwd && { cwd: path.resolve(cwd) }),
    model: { primary: model.status === 'qualified' ? model.primaryModel : fallbackPrimaryModel },
  };
}

/** Builds the entries of all enabled agents except the default one. */
export function buildManagedAgentEntries(input: {
  agents: AgentEntryInput[];
  fallbackPrimaryModel: string;
  stateDir?: string;
  availableProviders?: ProviderModelCatalog;
}): AgentConfig[] {
  const { agents, fallbackPrimaryModel, stateDir, availableProviders } = input;
  return agents.filter(isManagedAgent).map(agent =>
    buildAgentEntry(agent, fallbackPrimaryModel, {
      availableProviders,
      workspace: stateDir && getAgentWorkspacePath(stateDir, agent.id),
    }),
  );
}

function isManagedAgent({ id, enabled }: AgentEntryInput): boolean {
  if (id === AgentId.Main || !enabled) return false;
  // The id becomes part of a directory name, so one like "../x" could lead out of the state
  // directory.
  if (isValidAgentId(id)) return true;
  console.warn(`[OpenClawConfigSync] left out the agent ${JSON.stringify(id)}: its id cannot name a directory`);
  return false;
}

function buildSubagentConfig(agent: AgentEntryInput): AgentConfig['subagents'] {
  const id = agent.id.trim();
  const allowed = normalizeSubagentAllowAgentIds(agent.subagentAllowAgentIds, id);
  // The agent itself comes first in the list, followed by the others. If only its own id was
  // allowed, there is no subagent section at all.
  return id && allowed.length > 0 ? { allowAgents: [id, ...allowed], requireAgentId: true } : undefined;
}

function normalizeSubagentAllowAgentIds(ids: string[], ownId: string): string[] {
  // Ids are trimmed before duplicates are removed: for the agent "ops", " b ", "b", "a", "ops"
  // becomes "b", "a".
  return [...new Set(ids.map(id => id.trim()))].filter(id => id && id !== ownId);
}

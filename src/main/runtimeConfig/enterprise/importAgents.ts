/*
 * Brings the agents listed in the package's configuration into the app's own agent manager.
 * Entries are first read into a fixed shape, which drops those without an id, and are then created
 * or updated one by one by id. An agent that the manager refuses is logged and does not keep the
 * others from being stored.
 */
import { hasText, textOrNothing, trimmedText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import { type Fields, recordAt, valueAt } from './configPackage';

export interface EnterpriseAgentConfig {
  id: string;
  name: string;
  description?: string;
  systemPrompt?: string;
  /**
   * Comes from the entry's instructions or else its identityText. The entry's own identity record
   * only supplies the name and the icon.
   */
  identity?: string;
  model: string;
  icon: string;
  skillIds: string[];
  enabled: boolean;
}

/** The part of the agent manager that the import needs. */
export interface AgentTarget {
  getAgent(id: string): unknown;
  createAgent(agent: Omit<EnterpriseAgentConfig, 'enabled'> & { source: 'custom' }, defaultModel: string): unknown;
  updateAgent(id: string, changes: Partial<Omit<EnterpriseAgentConfig, 'id'>>): unknown;
}

export function syncOpenClawAgentList(config: Fields | undefined, agents: AgentTarget): void {
  const list = valueAt(config, 'agents', 'list');
  // A list that is no array counts as empty, and flatMap drops the entries that give no agent.
  const found = (Array.isArray(list) ? list : []).flatMap(entry => readEnterpriseAgentConfig(entry) ?? []);
  // The filter does the storing as well; what it keeps is only needed for the count.
  const synced = found.filter(agent => {
    try {
      syncAgent(agent, agents);
      return true;
    } catch (error) {
      console.error(`[Enterprise] failed to sync OpenClaw agent "${agent.id}":`, error);
      return false;
    }
  });
  if (synced.length) console.info(`[Enterprise] synced ${synced.length} agent config(s) to Crubel agents`);
}

function syncAgent({ enabled, ...agent }: EnterpriseAgentConfig, agents: AgentTarget): void {
  const { id, ...changes } = agent;
  if (agents.getAgent(id)) {
    agents.updateAgent(id, { ...changes, enabled });
    return;
  }
  // Creating takes no enabled, so a second call has to set it. Otherwise a package could not add
  // an agent that is switched off.
  agents.createAgent({ ...agent, source: 'custom' }, '');
  agents.updateAgent(id, { enabled });
}

/**
 * Texts are trimmed and blank ones count as missing, so ' writer ' becomes 'writer'. An agent is
 * enabled unless the entry says exactly false.
 */
export function readEnterpriseAgentConfig(entry: unknown): EnterpriseAgentConfig | undefined {
  if (!isRecord(entry)) return undefined;
  const id = textOrNothing(entry.id);
  if (!id) return undefined;
  const { name, emoji } = recordAt(entry, 'identity');
  const skills = Array.isArray(entry.skills) ? entry.skills : [];
  return {
    id,
    name: textOrNothing(name) ?? id,
    description: textOrNothing(entry.description),
    systemPrompt: textOrNothing(entry.systemPrompt),
    identity: textOrNothing(entry.instructions) ?? textOrNothing(entry.identityText),
    model: trimmedText(valueAt(entry, 'model', 'primary')),
    icon: trimmedText(emoji),
    skillIds: skills.filter(hasText),
    enabled: entry.enabled !== false,
  };
}

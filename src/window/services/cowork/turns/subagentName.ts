/*
 * Works out a helper's display name and the letter that stands for it.
 */
import { getAgentDisplayNameById } from '@window/services/agents/identity';
import { t } from '@window/services/i18n';

/** A helper that the agent has started for a part of the work. */
interface NamedSubagent {
  label?: string | null;
  agentId?: string | null;
}

type Agents = Parameters<typeof getAgentDisplayNameById>[1];

export function getSubagentDisplayName({ label, agentId }: NamedSubagent, agents: Agents): string {
  // `||` lets a label of blanks, trimmed to '', fall through to the agent's name.
  return label?.trim() || getAgentDisplayNameById(agentId ?? '', agents) || t('subagentUnnamed');
}

export function getSubagentDisplayInitial(subagent: NamedSubagent, agents: Agents): string {
  // Destructuring takes a whole code point, so an emoji is not cut in half.
  const [initial = 'S'] = getSubagentDisplayName(subagent, agents).trim();
  return initial.toUpperCase();
}

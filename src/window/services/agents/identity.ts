import { AgentId, DefaultAgentProfile, LegacyAgentName } from '@shared/agents/constants';
import { t } from '../i18n';

interface NamedAgent {
  id: string;
  name?: string;
  icon?: string;
}

export const isDefaultAgentId = (id?: string): boolean => id?.trim() === AgentId.Main;

/** Whether the default agent has only the name that the system gave it, now or in an earlier version. */
export function isDefaultAgentProfileName({ id, name = '' }: NamedAgent): boolean {
  const given = name.trim();
  const isSystemName = !given || given.toLowerCase() === LegacyAgentName.Main || given === DefaultAgentProfile.Name;
  return isDefaultAgentId(id) && isSystemName;
}

export function getAgentDisplayName(agent: NamedAgent): string {
  if (isDefaultAgentProfileName(agent)) return t('defaultAgentDisplayName');
  return agent.name?.trim() || agent.id;
}

/** Returns null for a blank id, and the id itself for an agent that is not in the list. */
export function getAgentDisplayNameById(agentId: string, agents: readonly NamedAgent[]): string | null {
  const id = agentId.trim();
  if (!id) return null;
  return getAgentDisplayName(agents.find(agent => agent.id === id) ?? { id });
}

export const shouldUseDefaultAgentIcon = ({ id, icon }: NamedAgent): boolean => isDefaultAgentId(id) && !icon?.trim();

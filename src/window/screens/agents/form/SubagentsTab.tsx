import { getAgentDisplayName } from '@window/services/agents/identity';
import { t } from '@window/services/i18n';
import type { AgentSummary } from '@window/state/agentSlice';
import { TickBox } from '@window/widgets';
import type { AgentFormState } from './useAgentForm';

interface SubagentsTabProps extends Pick<AgentFormState, 'form' | 'change'> {
  candidates: AgentSummary[];
}

/** The other agents, of which some may be asked for help. */
export function SubagentsTab({ form: { subagentAllowAgentIds: allowed }, change, candidates }: SubagentsTabProps) {
  const handleToggleSubagentAllowAgent = (id: string) =>
    change({ subagentAllowAgentIds: allowed.includes(id) ? allowed.filter(other => other !== id) : [...allowed, id] });
  return (
    <>
      <p className="mb-2 text-small text-text-muted">{t('agentSubagentsHint')}</p>
      <ul>
        {candidates.map(agent => {
          const name = getAgentDisplayName(agent);
          const isAllowed = allowed.includes(agent.id);
          return (
            <li key={agent.id}>
              <label className="flex items-center gap-3 rounded-lg px-2 py-2 outline-focus transition-colors hover:bg-surface-hover has-focus-visible:outline-2">
                <input
                  type="checkbox"
                  className="sr-only"
                  aria-label={name}
                  checked={isAllowed}
                  onChange={() => handleToggleSubagentAllowAgent(agent.id)}
                />
                <span
                  aria-hidden="true"
                  className="flex size-8 shrink-0 items-center justify-center rounded-md bg-surface-hover font-medium text-text-secondary"
                >
                  {[...name][0]?.toUpperCase()}
                </span>
                <span className="min-w-0 flex-1">
                  <span className="block truncate">{name}</span>
                  <span className="block truncate text-caption text-text-muted">{agent.id}</span>
                </span>
                <TickBox isTicked={isAllowed} />
              </label>
            </li>
          );
        })}
      </ul>
    </>
  );
}

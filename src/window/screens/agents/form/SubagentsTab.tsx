/*
 * Lists the candidate agents as checkboxes and records which of them this agent may ask. The
 * allowed ids live in the form, and a toggle replaces the whole array through change.
 */
import { getAgentDisplayName } from '@window/services/agents/identity';
import { t } from '@window/services/i18n';
import type { AgentSummary } from '@window/state/agentSlice';
import { TickBox } from '@window/widgets';
import { Checkbox } from 'radix-ui';
import type { AgentFormState } from './useAgentForm';

interface SubagentsTabProps extends Pick<AgentFormState, 'form' | 'change'> {
  /**
   * Already filtered by the dialog: enabled agents other than the one being edited.
   */
  candidates: AgentSummary[];
}

/** The other agents, of which some may be asked for help. */
export function SubagentsTab({ form: { subagentAllowAgentIds: allowed }, change, candidates }: SubagentsTabProps) {
  // Allowed ids that have no row, such as that of an agent since switched off, are kept. With
  // ['x', 'off'], unticking x leaves ['off'].
  const handleToggleSubagentAllowAgent = (id: string) =>
    change({ subagentAllowAgentIds: allowed.includes(id) ? allowed.filter(other => other !== id) : [...allowed, id] });
  return (
    <>
      <p className="mb-2 text-small text-text-muted">{t('agentSubagentsHint')}</p>
      <ul>
        {candidates.map(agent => {
          // The tile below shows the first character of this name. Spreading the string splits it
          // by code points, so an emoji at the start is not cut in half as name[0] would do. An
          // empty name gives undefined, which renders nothing.
          const name = getAgentDisplayName(agent);
          const isAllowed = allowed.includes(agent.id);
          return (
            <li key={agent.id}>
              <Checkbox.Root
                checked={isAllowed}
                aria-label={name}
                onCheckedChange={() => handleToggleSubagentAllowAgent(agent.id)}
                className="flex w-full items-center gap-3 rounded-lg px-2 py-2 text-left transition-colors hover:bg-surface-hover"
              >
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
              </Checkbox.Root>
            </li>
          );
        })}
      </ul>
    </>
  );
}

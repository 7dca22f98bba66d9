/*
 * Draws a helper's initial, name and task as a fragment without a wrapper, so the parent has to
 * supply the flex row in which they stand side by side. The names are worked out from the agents
 * in the store and follow changes there.
 */
import type { SubagentRun } from '@shared/cowork/subagents';
import { getSubagentDisplayInitial, getSubagentDisplayName } from '@window/services/cowork/turns';
import { useAppSelector } from '@window/state/store';
import type { ReactNode } from 'react';

interface SubagentSummaryProps {
  subagent: SubagentRun;
  /** Stands beside the name. */
  children?: ReactNode;
}

/** A helper's name over its task. */
export function SubagentSummary({ subagent, children }: SubagentSummaryProps) {
  const agents = useAppSelector(({ agent }) => agent.agents);
  // A blank task becomes an empty string, which is falsy like a missing one, so the second line is
  // left out.
  const task = subagent.task?.trim();
  return (
    <>
      <span
        aria-hidden="true"
        className="flex size-8 shrink-0 items-center justify-center rounded-full bg-surface-hover font-medium text-text-secondary"
      >
        {getSubagentDisplayInitial(subagent, agents)}
      </span>
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-2">
          <span className="truncate font-medium">{getSubagentDisplayName(subagent, agents)}</span>
          {children}
        </span>
        {task && <span className="block truncate text-small text-text-muted">{task}</span>}
      </span>
    </>
  );
}

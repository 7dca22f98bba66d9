/*
 * Draws a wrapping row of buttons, one for each helper passed in. It takes the names from the
 * agents in the store and leaves the effect of a press to the parent, which receives the whole
 * helper.
 */
import type { SubagentRun } from '@shared/cowork/subagents';
import { getSubagentDisplayName } from '@window/services/cowork/turns';
import { useAppSelector } from '@window/state/store';
import { SubagentStatusDot } from './SubagentStatusDot';

interface SubagentTurnLinksProps {
  subagents: readonly SubagentRun[];
  onSelectSubagent(subagent: SubagentRun): void;
}

/** Buttons that lead to helpers, with their state. */
export function SubagentTurnLinks({ subagents, onSelectSubagent }: SubagentTurnLinksProps) {
  // Has to stand before the early return, because React needs the same hooks to run at each
  // render.
  const agents = useAppSelector(({ agent }) => agent.agents);
  // Without this an empty list would still leave a padded row.
  if (subagents.length === 0) return null;
  return (
    <div className="flex flex-wrap gap-1.5 py-1">
      {subagents.map(subagent => {
        // Worked out once for two uses: the visible text may be cut off by the width of the
        // button, while the label keeps the full name.
        const name = getSubagentDisplayName(subagent, agents);
        return (
          <button
            key={subagent.id}
            type="button"
            aria-label={name}
            onClick={() => onSelectSubagent(subagent)}
            className="flex h-7 max-w-60 items-center gap-2 rounded-full border px-3 text-small transition-colors hover:bg-surface-hover"
          >
            <SubagentStatusDot status={subagent.status} />
            <span className="truncate">{name}</span>
          </button>
        );
      })}
    </div>
  );
}

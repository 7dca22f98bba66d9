/*
 * Turns a helper's state into a coloured dot and a translated word. The dot carries the same word
 * as its label, since colour alone tells a screen reader nothing.
 */
import type { SubagentRunStatus } from '@shared/cowork/subagents';
import { t } from '@window/services/i18n';
import { classNames } from '@window/widgets';

/**
 * The `Record` type makes the type check fail if a status has no colour.
 */
const COLOURS: Record<SubagentRunStatus, string> = {
  running: 'animate-pulse bg-primary',
  done: 'bg-success',
  error: 'bg-danger',
};

const LABELS = { running: 'subagentWorking', done: 'subagentDone', error: 'subagentFailed' } as const;

export const getSubagentStatusLabel = (status: SubagentRunStatus) => t(LABELS[status]);

export function SubagentStatusDot({ status }: { status: SubagentRunStatus }) {
  return (
    <span
      role="img"
      aria-label={getSubagentStatusLabel(status)}
      className={classNames('size-2 shrink-0 rounded-full', COLOURS[status])}
    />
  );
}

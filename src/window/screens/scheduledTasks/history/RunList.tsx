/*
 * Lists runs beneath chips for the status and two date fields, and opens a run in a dialog when it
 * is clicked. The filter belongs to the owner: a change is sent up and comes back as a prop, and
 * is then applied here to the runs in hand. Only the run being viewed and the place where the next
 * page begins are kept here. The filter stays on view whatever takes the place of the list.
 */
import { TaskStatus } from '@shared/scheduledTasks/enums';
import type { ScheduledTaskRun, ScheduledTaskRunFilter } from '@shared/scheduledTasks/records';
import { t } from '@window/services/i18n';
import { formatRunSummary } from '@window/services/scheduledTasks/labels/runSummary';
import { formatDateTimeMinute, formatElapsedDuration } from '@window/services/scheduledTasks/labels/scheduleLabel';
import { Button, FilterChips, TextInput, useFocusSuccessor } from '@window/widgets';
import { type ReactNode, useRef, useState } from 'react';
import { RunStatusIcon, statusColour, statusText } from '../status';
import { applyClientFilter } from './filter';
import { RunSessionModal } from './RunSessionModal';

/**
 * Stands for no status among the chips. It is turned into undefined before it could reach the
 * filter.
 */
const ALL = 'all';
const FILTERED_STATUSES = [TaskStatus.Success, TaskStatus.Error, TaskStatus.Skipped];

interface RunListProps {
  runs: readonly ScheduledTaskRun[];
  /** Takes the place of the runs alone, because the user may be about to change the filter. */
  placeholder?: ReactNode;
  filter: ScheduledTaskRunFilter;
  hasMore: boolean;
  /**
   * The count is that of the runs on view before the change, because it is taken from the current
   * drawing.
   */
  onFilter(filter: ScheduledTaskRunFilter, shownCount: number): void;
  onMore(): void;
}

export function RunList({ runs, placeholder, filter, hasMore, onFilter, onMore }: RunListProps) {
  const [viewed, setViewed] = useState<ScheduledTaskRun>();
  // The button for more goes with the last page. Then the focus moves to the first run of that.
  const [moreFrom, setMoreFrom] = useState<number>();
  // Points at the run with the index moreFrom. With 20 runs on view when more is asked for, that
  // is index 20, which no run has until the next page is there.
  const firstOfMore = useRef<HTMLButtonElement>(null);
  useFocusSuccessor(firstOfMore, [hasMore]);
  // Applied to the runs in hand, so a new filter shows in the same drawing that brings it, without
  // waiting for a load.
  const shown = applyClientFilter(runs, filter);
  // Fields that were cleared stay in the filter as undefined, so the values are looked at and not
  // the keys.
  const isFiltered = Object.values(filter).some(Boolean);
  const change = (changes: ScheduledTaskRunFilter) => onFilter({ ...filter, ...changes }, shown.length);
  // Choosing the status that is already chosen gives it up: with 'error' set, 'error' again leads
  // to undefined, just as 'all' does.
  const chooseStatus = (value: string) =>
    change({ status: value === ALL || value === filter.status ? undefined : (value as TaskStatus) });
  // False as long as there are runs to show, which lets the list have its turn below. A
  // placeholder comes before both, so a load that failed isn't taken for an empty history.
  const empty = shown.length === 0 && (
    <p className="py-10 text-center text-text-muted">
      {t(isFiltered ? 'scheduledTasksHistoryNoMatch' : 'scheduledTasksHistoryEmpty')}
    </p>
  );
  return (
    <div className="flex flex-col gap-3">
      <div className="flex flex-wrap items-center justify-between gap-2">
        <FilterChips
          label={t('scheduledTasksHistoryStatus')}
          value={filter.status ?? ALL}
          options={[
            { value: ALL, label: t('scheduledTasksHistoryAll') },
            ...FILTERED_STATUSES.map(value => ({ value, label: statusText(value) })),
          ]}
          onChange={chooseStatus}
        />
        <span className="flex items-center gap-1.5 text-text-muted">
          <TextInput
            type="date"
            aria-label={t('scheduledTasksHistoryFrom')}
            value={filter.startDate ?? ''}
            max={filter.endDate}
            onChange={event => change({ startDate: event.target.value || undefined })}
          />
          –
          <TextInput
            type="date"
            aria-label={t('scheduledTasksHistoryTo')}
            value={filter.endDate ?? ''}
            min={filter.startDate}
            onChange={event => change({ endDate: event.target.value || undefined })}
          />
        </span>
      </div>
      {placeholder || empty || (
        <ul className="overflow-hidden rounded-lg border bg-surface-raised">
          {shown.map((run, index) => (
            <li key={run.id} className="border-b last:border-b-0">
              <button
                ref={index === moreFrom ? firstOfMore : undefined}
                type="button"
                onClick={() => setViewed(run)}
                className="flex w-full flex-wrap items-center gap-x-4 gap-y-1 px-3.5 py-2 text-left transition-colors hover:bg-surface-hover"
              >
                <RunStatusIcon status={run.status} />
                <span className="min-w-40 flex-1 truncate">
                  {run.taskName ?? (run.summary === null ? run.error : formatRunSummary(run.summary))}
                </span>
                <span className="text-text-muted">{runTimeText(run)}</span>
                <span className={`w-16 text-right ${statusColour(run.status)}`}>{statusText(run.status)}</span>
              </button>
            </li>
          ))}
        </ul>
      )}
      {hasMore && (
        <Button
          className="self-center"
          onClick={() => {
            // Counts the runs on view rather than all those loaded, since the index it is compared
            // with runs over the filtered list.
            setMoreFrom(shown.length);
            onMore();
          }}
        >
          {t('scheduledTasksHistoryMore')}
        </Button>
      )}
      {viewed && <RunSessionModal run={viewed} onClose={() => setViewed(undefined)} />}
    </div>
  );
}

/**
 * Shared with RunSessionModal, which imports it from here while this module imports the dialog.
 * The circle does no harm because each uses the other only when drawing. A duration of null leaves
 * the start alone, but 0 still gets its brackets.
 */
export function runTimeText({ startedAt, durationMs }: ScheduledTaskRun): string {
  const start = formatDateTimeMinute(new Date(startedAt));
  return durationMs === null ? start : `${start} (${formatElapsedDuration(durationMs)})`;
}

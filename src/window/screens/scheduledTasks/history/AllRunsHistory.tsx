/*
 * Shows the runs of all tasks, with a filter and further pages. The filter lives here, while the
 * runs and their loading state come from the store, which the service fills. RunList draws them
 * and hands back each new filter and each request for more.
 */
import type { ScheduledTaskRunFilter } from '@shared/scheduledTasks/records';
import { ALL_RUNS_PAGE, scheduledTaskService } from '@window/services/scheduledTasks/scheduledTaskService';
import { getFilterAnalyticsParams, reportTaskAction } from '@window/services/scheduledTasks/usage';
import { useAppSelector } from '@window/state/store';
import { useState } from 'react';
import { ScheduledTaskDataState, useShownStatus } from '../ScheduledTaskDataState';
import { RunList } from './RunList';
import { useFirstPage } from './useFirstPage';

export function AllRunsHistory() {
  const { allRuns, allRunsHasMore, allRunsStatus, allRunsError, tasks } = useAppSelector(state => state.scheduledTask);
  const [filter, setFilter] = useState<ScheduledTaskRunFilter>({});
  // The latest run of any task. The leading 0 keeps the result a usable number with no tasks,
  // where Math.max would give -Infinity.
  const lastRunAtMs = Math.max(0, ...tasks.map(({ state }) => state.lastRunAtMs ?? 0));
  // Without an offset it asks for the first page. For more, the number of runs in hand is the
  // offset: after 20, the next page starts at index 20.
  const load = (offset = 0) => void scheduledTaskService.loadAllRuns(ALL_RUNS_PAGE, offset, filter);
  useFirstPage({ filter, lastRunAtMs, hasFurtherPages: allRuns.length > ALL_RUNS_PAGE, load });
  const status = useShownStatus(allRunsStatus);
  // Runs in hand stay on view while others load. In any other state but 'ready' the placeholder
  // takes their place.
  const isMissing = status === 'loading' ? allRuns.length === 0 : status !== 'ready';
  return (
    <RunList
      runs={allRuns}
      placeholder={isMissing && <ScheduledTaskDataState status={status} error={allRunsError} onRetry={() => load()} />}
      filter={filter}
      hasMore={allRunsHasMore && allRunsStatus === 'ready'}
      onMore={() => load(allRuns.length)}
      onFilter={(next, resultCount) => {
        // A change of the dates alone isn't reported. Giving up a status is: the old one is sent,
        // with selected as false.
        if (next.status !== filter.status) {
          const fields = {
            targetStatus: next.status ?? filter.status,
            selected: !!next.status,
            resultCount,
            ...getFilterAnalyticsParams(next),
          };
          reportTaskAction('history_filter_status', 'scheduled_tasks_history', fields);
        }
        setFilter(next);
      }}
    />
  );
}

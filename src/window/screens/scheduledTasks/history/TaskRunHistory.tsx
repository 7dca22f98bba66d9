/*
 * Shows the runs of one task as the store holds them and lets the user filter and extend the list.
 * The filter is kept here as state; the service is asked for runs, the store brings them back, and
 * `RunList` reports wishes for more runs or another filter.
 */
import type { ScheduledTask, ScheduledTaskRunFilter } from '@shared/scheduledTasks/records';
import { t } from '@window/services/i18n';
import { scheduledTaskService, TASK_RUNS_PAGE } from '@window/services/scheduledTasks/scheduledTaskService';
import {
  getFilterAnalyticsParams,
  getTaskAnalyticsParams,
  reportTaskAction,
} from '@window/services/scheduledTasks/usage';
import { useAppSelector } from '@window/state/store';
import { useState } from 'react';
import { RunList } from './RunList';
import { useFirstPage } from './useFirstPage';

export function TaskRunHistory({ task }: { task: ScheduledTask }) {
  const { id } = task;
  const runs = useAppSelector(({ scheduledTask }) => scheduledTask.runs[id]);
  const hasMore = useAppSelector(({ scheduledTask }) => scheduledTask.runsHasMore[id]);
  const [filter, setFilter] = useState<ScheduledTaskRunFilter>({});
  // The offset is the number of runs to skip: 0 for the first page, `runs.length` for the next
  // one.
  const load = (offset = 0) => void scheduledTaskService.loadRuns(id, TASK_RUNS_PAGE, offset, filter);
  // Exactly one page doesn't count, since loading from offset 0 covers it.
  const hasFurtherPages = runs !== undefined && runs.length > TASK_RUNS_PAGE;
  useFirstPage({ filter, lastRunAtMs: task.state.lastRunAtMs, hasFurtherPages, load });
  return (
    <section className="flex flex-col gap-3">
      <h3 className="font-medium">{t('scheduledTasksTabHistory')}</h3>
      {runs && (
        <RunList
          // All have the same name, so each is known by what came of it.
          runs={runs.map(({ taskName, ...run }) => run)}
          filter={filter}
          hasMore={hasMore ?? false}
          onMore={() => load(runs.length)}
          onFilter={(next, resultCount) => {
            // A change of dates alone isn't reported. When the status is cleared, the one just
            // left is reported, with `selected` false.
            if (next.status !== filter.status) {
              const targetStatus = next.status ?? filter.status;
              reportTaskAction('task_history_filter_status', 'scheduled_task_history', {
                ...{ targetStatus, selected: !!next.status, resultCount },
                ...getTaskAnalyticsParams(task),
                ...getFilterAnalyticsParams(next),
              });
            }
            setFilter(next);
          }}
        />
      )}
    </section>
  );
}

import type { ScheduledTask, ScheduledTaskRunFilter } from '@shared/scheduledTasks/records';
import { t } from '@window/services/i18n';
import { scheduledTaskService, TASK_RUNS_PAGE } from '@window/services/scheduledTasks/scheduledTaskService';
import { getTaskAnalyticsParams, reportTaskAction } from '@window/services/scheduledTasks/usage';
import { useAppSelector } from '@window/state/store';
import { useEffect, useState } from 'react';
import { RunList } from './RunList';

export function TaskRunHistory({ task }: { task: ScheduledTask }) {
  const { id } = task;
  const runs = useAppSelector(({ scheduledTask }) => scheduledTask.runs[id]);
  const hasMore = useAppSelector(({ scheduledTask }) => scheduledTask.runsHasMore[id]);
  const [filter, setFilter] = useState<ScheduledTaskRunFilter>({});
  const { lastRunAtMs, runningAtMs } = task.state;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the end of a run brings a new entry
  useEffect(() => {
    void scheduledTaskService.loadRuns(id, TASK_RUNS_PAGE, 0, filter);
  }, [id, filter, lastRunAtMs, runningAtMs]);
  return (
    <section className="flex flex-col gap-3">
      <h3 className="font-medium">{t('scheduledTasksTabHistory')}</h3>
      {runs && (
        <RunList
          runs={runs}
          filter={filter}
          hasMore={hasMore ?? false}
          onMore={() => void scheduledTaskService.loadRuns(id, TASK_RUNS_PAGE, runs.length, filter)}
          onFilter={(next, resultCount) => {
            if (next.status !== filter.status) {
              const targetStatus = next.status ?? filter.status;
              const fields = { targetStatus, selected: !!next.status, resultCount, ...getTaskAnalyticsParams(task) };
              reportTaskAction('task_history_filter_status', 'scheduled_task_history', fields);
            }
            setFilter(next);
          }}
        />
      )}
    </section>
  );
}

/*
 * Shows one short time for a task: how long the current run has lasted, or else when the next one
 * is due. Both are measured against the shared clock from useNow, so the text moves on with it.
 */
import type { ScheduledTask } from '@shared/scheduledTasks/records';
import { t } from '@window/services/i18n';
import {
  formatDateTimeMinute,
  formatElapsedDuration,
  formatNextRunRelative,
} from '@window/services/scheduledTasks/labels/scheduleLabel';
import { useNow } from './useNow';

/** When the task runs next, or for how long it has been running. */
export function NextRun({ task: { state }, withDate = false }: { task: ScheduledTask; withDate?: boolean }) {
  const now = useNow();
  const { runningAtMs, nextRunAtMs } = state;
  if (runningAtMs) return <span className="tabular-nums">{formatElapsedDuration(now - runningAtMs)}</span>;
  const time = formatNextRunRelative(nextRunAtMs, now);
  // Without a next run there is nothing to show. The null check also narrows the type for the Date
  // below.
  if (!time || nextRunAtMs === null) return null;
  const date = formatDateTimeMinute(new Date(nextRunAtMs));
  return (
    <span title={date}>
      {t('scheduledTasksNextRun', { time })}
      {withDate && ` · ${date}`}
    </span>
  );
}

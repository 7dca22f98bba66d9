/*
 * Filters loaded runs by status and by a range of days, both ends included, and drops repeated
 * ids.
 */
import type { ScheduledTaskRun, ScheduledTaskRunFilter } from '@shared/scheduledTasks/records';

/** Days are those of this machine, as in the requests. */
export function applyClientFilter(
  runs: readonly ScheduledTaskRun[],
  { status, startDate, endDate }: ScheduledTaskRunFilter,
): ScheduledTaskRun[] {
  // Without a zone the time is read as local. A missing day becomes an infinity, which excludes
  // nothing.
  const from = startDate ? new Date(`${startDate}T00:00:00`).getTime() : Number.NEGATIVE_INFINITY;
  const to = endDate ? new Date(`${endDate}T23:59:59`).getTime() : Number.POSITIVE_INFINITY;
  const known = new Set<string>();
  return runs.filter(run => {
    const startedAt = Date.parse(run.startedAt);
    // Of runs with the same id, the first that passes stays.
    if ((status && run.status !== status) || startedAt < from || startedAt > to || known.has(run.id)) return false;
    known.add(run.id);
    return true;
  });
}

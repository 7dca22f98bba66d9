/*
 * Reduces a task's state to the one status shown for it: running wins over paused, paused wins
 * over the last result, and an enabled task without a result counts as never run.
 */
import { TaskStatus } from '@shared/scheduledTasks/enums';
import type { ScheduledTask } from '@shared/scheduledTasks/records';
import type { ValueOf } from '@shared/valueOf';

export const TaskDisplayStatus = {
  Running: 'running',
  Paused: 'paused',
  Success: 'success',
  Error: 'error',
  Skipped: 'skipped',
  Never: 'never',
} as const;
export type TaskDisplayStatus = ValueOf<typeof TaskDisplayStatus>;

export function getTaskDisplayStatus({ enabled, state }: Pick<ScheduledTask, 'enabled' | 'state'>): TaskDisplayStatus {
  // Either sign is enough, so a paused task that is still working shows as running.
  if (state.runningAtMs || state.lastStatus === TaskStatus.Running) return TaskDisplayStatus.Running;
  return enabled ? (state.lastStatus ?? TaskDisplayStatus.Never) : TaskDisplayStatus.Paused;
}

import type { CronEvent } from '@shared/runtime';
import type { ScheduledTaskDelivery } from '@shared/scheduledTasks/records';

/** What other domains need of the scheduled tasks. */
export interface ScheduledTasks {
  /** Returns the agent's instructions for reminders and scheduled tasks. Can be empty. */
  buildScheduledTaskEnginePrompt(): string;
}

/** What turns need of the scheduled tasks, whose runs they show. */
export interface ScheduledJobs {
  /** Called for the begin and the end of every run. */
  onCronEvent(event: CronEvent): void;
  /** Called after each connection to the scheduler. */
  onGatewayReady(): void;
  /** Returns null for a job that is not known yet. */
  getJobDelivery(jobId: string): Pick<ScheduledTaskDelivery, 'mode' | 'channel'> | null;
  /** Returns the reason of a failed run in the user's language. */
  describeFailure(reason: string): string;
}

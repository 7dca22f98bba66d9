import type { ScheduledTaskDelivery, ScheduledTaskPayload, ScheduledTaskSchedule } from '../scheduledTasks/records';
import type { ValueOf } from '../valueOf';

export const CronStatus = { Ok: 'ok', Error: 'error', Skipped: 'skipped' } as const;
export type CronStatus = ValueOf<typeof CronStatus>;

export interface CronJobState {
  nextRunAtMs?: number | null;
  lastRunAtMs?: number;
  runningAtMs?: number;
  lastRunStatus?: string;
  /** From earlier versions of the runtime. */
  lastStatus?: string;
  lastError?: string;
  lastDeliveryError?: string;
  lastDeliveryStatus?: string;
  lastDurationMs?: number;
  consecutiveErrors?: number;
}

/** A job of the runtime's scheduler. */
export interface CronJob {
  id: string;
  name: string;
  description?: string;
  enabled: boolean;
  schedule: ScheduledTaskSchedule;
  sessionTarget: string;
  wakeMode: string;
  payload: ScheduledTaskPayload;
  delivery?: ScheduledTaskDelivery;
  agentId?: string;
  sessionKey?: string;
  state: CronJobState;
  createdAtMs: number;
  updatedAtMs: number;
}

/** A line in the log of a job's runs. */
export interface CronRunLogEntry {
  /** When the run ended. */
  ts: number;
  jobId: string;
  jobName?: string;
  /** "finished", unless the run goes on. */
  action?: string;
  status?: string;
  error?: string;
  deliveryError?: string;
  deliveryStatus?: string;
  runAtMs?: number;
  durationMs?: number;
  sessionId?: string;
  sessionKey?: string;
  summary?: string;
}

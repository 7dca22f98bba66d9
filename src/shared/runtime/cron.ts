import type { ScheduledTaskDelivery, ScheduledTaskPayload, ScheduledTaskSchedule } from '../scheduledTasks/records';
import type { ValueOf } from '../valueOf';

export const CronStatus = { Ok: 'ok', Error: 'error', Skipped: 'skipped' } as const;
export type CronStatus = ValueOf<typeof CronStatus>;

/** Why a request about a job is refused. The workbench shows it in the user's language. */
export const CronRefusal = {
  UnknownJob: 'there is no such job',
  Running: 'the job is running',
  BadId: 'the id of a job must be a plain file name',
  EmptyName: 'the name of a job must not be empty',
  EmptyMessage: 'the message of a job must not be empty',
  BadMoment: 'the moment is no date',
  PastMoment: 'the moment has passed',
  ShortInterval: 'the interval must be at least a second',
  BadExpression: 'the cron expression is wrong',
  NeverDue: 'no day matches the cron expression',
  UnknownZone: 'there is no such time zone',
  NeedsReminder: 'only a reminder can run in the main session',
  /** Followed by what the system says. */
  Unreadable: 'the jobs cannot be read:',
} as const;
export type CronRefusal = ValueOf<typeof CronRefusal>;

/** Why a run failed or was left out, unless the model says why. The workbench shows it in the user's language. */
export const CronFailure = {
  Stopped: 'the run was stopped by the user',
  Missed: 'the program was not running at that moment, and missed jobs are skipped (skipMissedJobs)',
  Interrupted: 'the program ended during the run',
  TimeLimit: 'the run took longer than allowed',
  BrokeOff: 'the run broke off',
  /** Followed by the id of the agent. */
  AgentGone: 'the agent of the job was deleted or disabled:',
  NoChannel: 'the result could not be delivered: no such channel is connected',
} as const;
export type CronFailure = ValueOf<typeof CronFailure>;

/** Changes only when something has happened. */
export interface CronJobState {
  /** Null if the job is disabled or done. */
  nextRunAtMs?: number | null;
  lastRunAtMs?: number;
  runningAtMs?: number;
  runningSessionKey?: string;
  lastRunStatus?: string;
  /** From earlier versions of the runtime. */
  lastStatus?: string;
  lastError?: string;
  lastDeliveryError?: string;
  lastDeliveryStatus?: string;
  lastDurationMs?: number;
  consecutiveErrors?: number;
  /** All moments up to this one are settled, even if the clock is set back. */
  settledUntilMs?: number;
  /** The number of entries in the log. */
  runCount?: number;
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

export type CronJobInput = Omit<CronJob, 'id' | 'state' | 'createdAtMs' | 'updatedAtMs'>;

/** Null removes a field. */
export type CronJobPatch = { [Name in keyof CronJobInput]?: CronJobInput[Name] | null };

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

export interface CronListParams {
  includeDisabled?: boolean;
  limit?: number;
  /** Searched in id, name and description. */
  query?: string;
}

export interface CronRunsParams {
  scope: 'job' | 'all';
  id?: string;
  limit?: number;
  offset?: number;
  sortDir?: 'asc' | 'desc';
  /** Both limit the start of a run. */
  startMs?: number;
  endMs?: number;
}

interface CronEventOf<Action extends string> {
  action: Action;
  jobId: string;
  job: Pick<CronJob, 'id' | 'name' | 'agentId'>;
}

export type CronEvent =
  /** Sent before every other event of the run. */
  | (CronEventOf<'started'> & { runId: string; sessionKey: string; runAtMs: number; message: string })
  /** Sent after the last event of the run. */
  | (CronEventOf<'finished'> & CronRunLogEntry & { delivered: boolean; delivery?: ScheduledTaskDelivery });

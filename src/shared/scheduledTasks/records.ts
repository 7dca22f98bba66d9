import type { DeliveryMode, PayloadKind, ScheduleKind, SessionTarget, TaskStatus, WakeMode } from './enums';

/** Moments and durations are in milliseconds, and moments count from 1970. */
export type ScheduledTaskSchedule =
  | {
      kind: typeof ScheduleKind.At;
      /** An ISO 8601 text with an offset. Without one it means UTC. */
      at: string;
    }
  | {
      kind: typeof ScheduleKind.Every;
      everyMs: number;
      /** The moment from which the interval is counted. Otherwise that is the creation of the task. */
      anchorMs?: number;
    }
  | {
      kind: typeof ScheduleKind.Cron;
      expr: string;
      /** The machine's time zone if absent. */
      tz?: string;
      staggerMs?: number;
    };

export type ScheduledTaskPayload =
  | { kind: typeof PayloadKind.SystemEvent; text: string }
  | { kind: typeof PayloadKind.AgentTurn; message: string; timeoutSeconds?: number; model?: string };

export interface ScheduledTaskDelivery {
  mode: DeliveryMode;
  /** The runtime's name of an IM channel. */
  channel?: string;
  /** The conversation or person within the channel. */
  to?: string;
  /** The bot that delivers. */
  accountId?: string;
  bestEffort?: boolean;
}

export interface TaskState {
  nextRunAtMs: number | null;
  lastRunAtMs: number | null;
  lastStatus: TaskStatus | null;
  lastError: string | null;
  lastDurationMs: number | null;
  /** When the current run began. */
  runningAtMs: number | null;
  consecutiveErrors: number;
}

export interface ScheduledTaskInput {
  name: string;
  description: string;
  enabled: boolean;
  schedule: ScheduledTaskSchedule;
  sessionTarget: SessionTarget;
  wakeMode: WakeMode;
  payload: ScheduledTaskPayload;
  delivery?: ScheduledTaskDelivery;
  /** In an update, an empty text removes it. The same holds for `sessionKey`. */
  agentId?: string;
  sessionKey?: string;
}

export interface ScheduledTask extends Omit<ScheduledTaskInput, 'delivery' | 'agentId' | 'sessionKey'> {
  id: string;
  delivery: ScheduledTaskDelivery;
  agentId: string | null;
  sessionKey: string | null;
  state: TaskState;
  /** ISO 8601. */
  createdAt: string;
  updatedAt: string;
}

export interface ScheduledTaskRun {
  id: string;
  taskId: string;
  sessionId: string | null;
  sessionKey: string | null;
  status: TaskStatus;
  /** ISO 8601. */
  startedAt: string;
  /** Null while it runs. */
  finishedAt: string | null;
  durationMs: number | null;
  error: string | null;
  summary: string | null;
  deliveryError: string | null;
  /** Only where runs of several tasks stand together. */
  taskName?: string;
}

export interface ScheduledTaskRunFilter {
  status?: TaskStatus;
  /** `YYYY-MM-DD`, a local day. */
  startDate?: string;
  endDate?: string;
}

/** A bot that can announce the result of a task. */
export interface ScheduledTaskChannelOption {
  /** The runtime's name of the channel. */
  value: string;
  /** The bot's name where a platform can have several. Can be empty. */
  label: string;
  accountId?: string;
  /** Names the bot when its conversations are listed. */
  filterAccountId?: string;
}

export interface ScheduledTaskConversationOption {
  conversationId: string;
  platform: string;
  coworkSessionId: string;
  lastActiveAt: number;
  peerKind?: string;
  displayName?: string;
}

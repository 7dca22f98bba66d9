/*
 * Translates cron jobs and run log entries of the gateway into the tasks and runs of the app, and
 * schedules, payloads and deliveries back again. A job is put together from the smaller mappings,
 * and its delivery mode is settled first because both the target and the state depend on it.
 * Reading repairs values, with null or a default for what is missing or not finite. Sending copies
 * the known fields and leaves out empty optional ones. Nothing is kept between calls.
 */
import { parseChannelSessionKey } from '@shared/cowork/channelKeys';
import { PlatformRegistry } from '@shared/im';
import { type CronJob, type CronJobState, type CronRunLogEntry, CronStatus } from '@shared/runtime';
import {
  DeliveryMode,
  PayloadKind,
  ScheduleKind,
  type SessionTarget,
  TaskStatus,
  type WakeMode,
} from '@shared/scheduledTasks/enums';
import type {
  ScheduledTask,
  ScheduledTaskDelivery,
  ScheduledTaskPayload,
  ScheduledTaskRun,
  ScheduledTaskRunFilter,
  ScheduledTaskSchedule,
  TaskState,
} from '@shared/scheduledTasks/records';

/** Marks the jobs that the runtime creates for its memory. */
const InternalTaskMarker = {
  MemoryCoreManagedDescriptionPrefix: '[managed-by=memory-core',
  MemoryCorePayloadPrefix: '__openclaw_memory_core_',
} as const;

/**
 * Running is missing here because it follows from a start time or an action, not from a result.
 */
const STATUS_OF_RESULT: Readonly<Record<string, TaskStatus>> = {
  [CronStatus.Ok]: TaskStatus.Success,
  [CronStatus.Error]: TaskStatus.Error,
  [CronStatus.Skipped]: TaskStatus.Skipped,
};
/**
 * Used only for reading, so the gateway never receives it from here in place of a broken interval.
 */
const DEFAULT_INTERVAL_MS = 60_000;
const TITLE_MAX_CHARS = 30;

/** Users don't see the runtime's own jobs. */
export function isInternalScheduledTaskJob({ description, payload }: CronJob): boolean {
  // The message can be absent, hence the optional calls below.
  const text = payload.kind === PayloadKind.SystemEvent ? payload.text : payload.message;
  return (
    !!description?.trim().startsWith(InternalTaskMarker.MemoryCoreManagedDescriptionPrefix) ||
    !!text?.trim().startsWith(InternalTaskMarker.MemoryCorePayloadPrefix)
  );
}

/**
 * The check for an own key keeps inherited names such as "constructor" from being found. Null
 * means unknown and leaves the choice to the caller: a job's state keeps the null, while a run
 * turns it into an error.
 */
export const mapGatewayResultStatus = (status?: string): TaskStatus | null =>
  (status !== undefined && Object.hasOwn(STATUS_OF_RESULT, status) && STATUS_OF_RESULT[status]) || null;

/**
 * For reading. Only an interval that is not finite is replaced: NaN becomes 60,000, while 5,000
 * stays.
 */
export function mapGatewaySchedule(schedule: ScheduledTaskSchedule): ScheduledTaskSchedule {
  if (schedule.kind !== ScheduleKind.Every) return toGatewaySchedule(schedule);
  return toGatewaySchedule({ ...schedule, everyMs: safeFiniteNumber(schedule.everyMs, DEFAULT_INTERVAL_MS) });
}

/**
 * Builds a new object from known fields, so anything else on the schedule is not passed on.
 * Whatever is neither "at" nor "every" is treated as a cron expression. The interval itself is not
 * checked here.
 */
export function toGatewaySchedule(schedule: ScheduledTaskSchedule): ScheduledTaskSchedule {
  if (schedule.kind === ScheduleKind.At) return { kind: schedule.kind, at: schedule.at };
  if (schedule.kind === ScheduleKind.Every) {
    const { kind, everyMs, anchorMs } = schedule;
    // Spreading false adds nothing, so a missing anchor leaves no key at all. An anchor of 0 is
    // finite and stays.
    return { kind, everyMs, ...(Number.isFinite(anchorMs) && { anchorMs }) };
  }
  const { kind, expr, tz, staggerMs } = schedule;
  // An empty time zone is dropped, but a stagger of 0 is kept as a value of its own.
  return { kind, expr, ...(tz && { tz }), ...(Number.isFinite(staggerMs) && { staggerMs }) };
}

/** Both sides have the same payloads. Only the fields that tasks know are passed on. */
export function toGatewayPayload(payload: ScheduledTaskPayload): ScheduledTaskPayload {
  if (payload.kind === PayloadKind.SystemEvent) return { kind: payload.kind, text: payload.text };
  const { message, timeoutSeconds, model } = payload;
  // The test by type keeps a timeout of 0, which a plain truth test would lose. An empty model is
  // left out.
  return {
    kind: PayloadKind.AgentTurn,
    message,
    ...(typeof timeoutSeconds === 'number' && { timeoutSeconds }),
    ...(model && { model }),
  };
}

/**
 * For sending. No delivery gives undefined, which differs from a delivery with mode "none".
 */
export function toGatewayDelivery(delivery?: ScheduledTaskDelivery): ScheduledTaskDelivery | undefined {
  console.log('[CronJobService][toGatewayDelivery]', JSON.stringify(delivery, null, 2));
  if (!delivery) return undefined;
  // The gateway merges deliveries, so an old channel would stay there anyway. `mapGatewayJob` drops it.
  if (delivery.mode === DeliveryMode.None) return { mode: delivery.mode };
  // Channels have several names, and the gateway gets the runtime's: "dingtalk" becomes
  // "dingtalk-connector". A channel of no known platform goes out unchanged.
  const platform = delivery.channel && PlatformRegistry.platformOfChannel(delivery.channel);
  const result = cleanDelivery({
    ...delivery,
    channel: platform ? PlatformRegistry.channelOf(platform) : delivery.channel,
  });
  console.log('[CronJobService][toGatewayDelivery]', JSON.stringify(result, null, 2));
  return result;
}

/** Jobs that the agent created in an IM conversation often name it only in their session key. */
export function mapGatewayDeliveryTarget(
  delivery: ScheduledTaskDelivery,
  sessionKey?: string | null,
): ScheduledTaskDelivery {
  // A channel that is already set rules out the session key, since the key's conversation may be
  // on another platform.
  const conversation = delivery.channel ? undefined : parseChannelSessionKey(sessionKey);
  if (!conversation) return cleanDelivery(delivery);
  // For the key "agent:ops:dingtalk:group:c" this gives the channel "dingtalk-connector" and the
  // target "group:c", unless the delivery has its own target.
  return cleanDelivery({
    ...delivery,
    channel: PlatformRegistry.channelOf(conversation.platform),
    to: delivery.to || conversation.conversationId,
  });
}

export function mapGatewayTaskState(state: CronJobState, deliveryMode: DeliveryMode): TaskState {
  const result = state.lastRunStatus ?? state.lastStatus;
  // Where nothing was to be announced, a failed delivery doesn't matter. With any other mode it
  // stays an error.
  const isUnimportant =
    deliveryMode === DeliveryMode.None && isDeliveryOnlyError(result, state.lastError, state.lastDeliveryError);
  // The order counts: a job in progress shows as running whatever its last result was. Its last
  // error is still passed on, because only success clears it.
  const lastStatus = state.runningAtMs
    ? TaskStatus.Running
    : isUnimportant
      ? TaskStatus.Success
      : mapGatewayResultStatus(result);
  return {
    nextRunAtMs: safeFiniteNumberOrNull(state.nextRunAtMs),
    lastRunAtMs: safeFiniteNumberOrNull(state.lastRunAtMs),
    lastStatus,
    lastError: lastStatus === TaskStatus.Success ? null : (state.lastError ?? null),
    lastDurationMs: safeFiniteNumberOrNull(state.lastDurationMs),
    runningAtMs: safeFiniteNumberOrNull(state.runningAtMs),
    consecutiveErrors: safeFiniteNumber(state.consecutiveErrors, 0),
  };
}

export function mapGatewayJob(job: CronJob): ScheduledTask {
  // A job without a delivery counts as "none" for the state too, so an error of delivery alone is
  // then read as success.
  const { delivery = { mode: DeliveryMode.None } } = job;
  return {
    id: job.id,
    name: job.name,
    description: job.description ?? '',
    enabled: job.enabled,
    schedule: mapGatewaySchedule(job.schedule),
    sessionTarget: job.sessionTarget as SessionTarget,
    wakeMode: job.wakeMode as WakeMode,
    payload: toGatewayPayload(job.payload),
    delivery:
      delivery.mode === DeliveryMode.None
        ? { mode: delivery.mode }
        : mapGatewayDeliveryTarget(delivery, job.sessionKey),
    agentId: job.agentId ?? null,
    sessionKey: job.sessionKey ?? null,
    state: mapGatewayTaskState(job.state, delivery.mode),
    createdAt: isoText(job.createdAtMs),
    updatedAt: isoText(job.updatedAtMs),
  };
}

export function mapGatewayRun(entry: CronRunLogEntry): ScheduledTaskRun {
  // An entry without an action counts as finished.
  const isRunning = !!entry.action && entry.action !== 'finished';
  // Unlike a job's state, a run has no delivery mode to look at, so an error of delivery alone
  // always gives success here. The delivery error is still returned in its own field.
  const status = isRunning
    ? TaskStatus.Running
    : isDeliveryOnlyError(entry.status, entry.error, entry.deliveryError)
      ? TaskStatus.Success
      : (mapGatewayResultStatus(entry.status) ?? TaskStatus.Error);
  // Falls back to the time of the entry, so a run with ts 2000 and no start of its own starts at
  // second 2.
  const startedAt = isoText(entry.runAtMs ?? entry.ts);
  return {
    id: `${entry.jobId}-${entry.ts}`,
    taskId: entry.jobId,
    sessionId: entry.sessionId ?? null,
    sessionKey: entry.sessionKey ?? null,
    status,
    startedAt,
    finishedAt: isRunning ? null : Number.isFinite(entry.ts) ? isoText(entry.ts) : startedAt,
    durationMs: safeFiniteNumberOrNull(entry.durationMs),
    error: status === TaskStatus.Success ? null : (entry.error ?? null),
    summary: entry.summary ?? null,
    deliveryError: entry.deliveryError ?? null,
  };
}

/** The gateway counts a run as failed if only the delivery of its result failed. Both errors are equal then. */
export const isDeliveryOnlyError = (status?: string, error?: string, deliveryError?: string) =>
  status === CronStatus.Error && !!error && error === deliveryError;

/** The gateway has already selected by date. */
export const matchesRunFilter = (run: ScheduledTaskRun, filter?: ScheduledTaskRunFilter) =>
  !filter?.status || filter.status === run.status;

export function extractRunTitle(summary?: string | null): string | undefined {
  // Only the first line counts, even when it is empty and others follow. Trimming comes before the
  // length is measured.
  const line = summary?.split('\n', 1)[0]?.trim();
  if (!line) return undefined;
  return line.length > TITLE_MAX_CHARS ? `${line.slice(0, TITLE_MAX_CHARS)}…` : line;
}

/**
 * Drops empty texts but keeps a bestEffort of false, which is a choice and not a gap. A new field
 * of deliveries has to be added here or it gets lost in both directions.
 */
function cleanDelivery({ mode, channel, to, accountId, bestEffort }: ScheduledTaskDelivery): ScheduledTaskDelivery {
  return {
    mode,
    ...(channel && { channel }),
    ...(to && { to }),
    ...(accountId && { accountId }),
    ...(typeof bestEffort === 'boolean' && { bestEffort }),
  };
}

/**
 * Number.isFinite converts nothing, so the text "5" gives null just as NaN does. A 0 survives here
 * and in the next function, which falls back only on null.
 */
const safeFiniteNumberOrNull = (value: unknown) => (Number.isFinite(value) ? (value as number) : null);
const safeFiniteNumber = (value: unknown, fallback: number) => safeFiniteNumberOrNull(value) ?? fallback;
/**
 * An invalid date would make toISOString throw, so a missing or non-finite time becomes the
 * present.
 */
const isoText = (ms: unknown) => new Date(safeFiniteNumber(ms, Date.now())).toISOString();

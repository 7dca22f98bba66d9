/*
 * Turns untyped input into jobs and patches, and decides whether a job can run. `readPatch` does
 * the checking of fields for new jobs, stored jobs and changes alike, and throws on a wrong type
 * or choice. `readJob` adds defaults and demands the needed fields, while `patched` applies a
 * patch to an existing job. Neither of them asks whether the result makes sense: that is left to
 * `refusalOf`, which needs the whole job.
 */
import { isValidAgentId } from '@shared/cowork/agentId';
import { isRecord } from '@shared/json';
import { type CronJob, type CronJobInput, type CronJobPatch, CronRefusal } from '@shared/runtime';
import { DeliveryMode, PayloadKind, ScheduleKind, SessionTarget, WakeMode } from '@shared/scheduledTasks/enums';
import type {
  ScheduledTaskDelivery,
  ScheduledTaskPayload,
  ScheduledTaskSchedule,
} from '@shared/scheduledTasks/records';
import { isValueOf } from '@shared/valueOf';
import { optionalText, type Params, requiredFlag, requiredText } from '../server/params';
import { agentIdOf } from '../sessions/sessions';
import { LAST_MOMENT, nextRunOf, readExpression, readMoment } from './moments';

const SHORTEST_INTERVAL_MS = 1_000;

/** Ids become file names. Those of imported jobs are not ours. */
export const isPlainId = (id: unknown): id is string => typeof id === 'string' && /^\w[\w.-]{0,127}$/.test(id);

/**
 * Throws if the name, schedule or payload is missing, but lets an empty message or a bad cron
 * expression through, so a caller has to ask `refusalOf` as well. `enabled: true` stands before
 * the spread so that a given value wins.
 */
export function readJob(params: Params): CronJobInput {
  const { name, description, enabled, schedule, sessionTarget, wakeMode, payload, delivery, agentId, sessionKey } =
    readPatch({ enabled: true, ...params });
  if (!name?.trim()) throw new Error(CronRefusal.EmptyName);
  if (!schedule || !payload) throw new Error('a job needs a schedule and a payload');
  // In a patch, null means that a field is to be cleared. A new job has nothing to clear, so null
  // and empty text are left out.
  return {
    name,
    ...(description && { description }),
    enabled: enabled !== false,
    schedule,
    sessionTarget: sessionTarget ?? SessionTarget.Isolated,
    wakeMode: wakeMode ?? WakeMode.Now,
    payload,
    ...(delivery && { delivery }),
    ...(agentId && { agentId }),
    ...(sessionKey && { sessionKey }),
  };
}

/** A stored job does its work without these. */
const DISPENSABLE = ['description', 'sessionTarget', 'wakeMode', 'delivery'];

/** Returns undefined for a job that can't run. The file may come from an earlier version or from an editor. */
export function readStoredJob(stored: unknown): CronJob | undefined {
  if (!isRecord(stored) || !isRecord(stored.state)) return undefined;
  const { id, createdAtMs, updatedAtMs } = stored;
  if (!isPlainId(id) || !isTime(createdAtMs)) return undefined;
  try {
    // A bad state value is dropped alone: `{ lastRunAtMs: 5, lastError: {} }` becomes `{
    // lastRunAtMs: 5 }`.
    const state = Object.fromEntries(Object.entries(stored.state).filter(([, value]) => isStateValue(value)));
    const times = { createdAtMs, updatedAtMs: isTime(updatedAtMs) ? updatedAtMs : createdAtMs };
    // Dispensable fields are tried one by one and dropped if unreadable. A bad field of another
    // name stays in, so that `readJob` throws and the job is given up.
    const fields = Object.entries(stored).filter(entry => !DISPENSABLE.includes(entry[0]) || isReadable(...entry));
    // `readJob` returns just the fields it knows, so the id, state and times have to be added
    // again.
    const job: CronJob = { ...readJob(Object.fromEntries(fields)), id, state, ...times };
    return refusalOf(job) ? undefined : job;
  } catch {
    return undefined;
  }
}

/**
 * Reads the field as a patch of its own, so it is judged by the same rules as in a whole job.
 */
function isReadable(name: string, value: unknown): boolean {
  try {
    readPatch({ [name]: value });
    return true;
  } catch {
    return false;
  }
}

/**
 * NaN fails too, because comparisons with it are false. Times before 1970 pass.
 */
const isTime = (value: unknown): value is number => typeof value === 'number' && Math.abs(value) <= LAST_MOMENT;

const isStateValue = (value: unknown) => value === null || typeof value === 'string' || isTime(value);

/** Returns only the fields that are given. */
export function readPatch(params: Params): CronJobPatch {
  const patch: CronJobPatch = {};
  for (const name of ['name', 'description', 'agentId', 'sessionKey'] as const) {
    // An absent field stays absent and keeps the stored value when merged. One that is given but
    // holds no text becomes null, which makes `patched` delete it.
    if (params[name] !== undefined) patch[name] = optionalText(params, name) ?? null;
  }
  if (patch.agentId && !isValidAgentId(patch.agentId)) throw new Error('agentId names no valid agent');
  // Called for its throw alone: a key such as `agent:../../ops:main` is turned away here.
  if (patch.sessionKey) agentIdOf(patch.sessionKey);
  if (params.enabled !== undefined) patch.enabled = requiredFlag(params, 'enabled');
  if (params.sessionTarget !== undefined) patch.sessionTarget = choice(params, 'sessionTarget', SessionTarget);
  if (params.wakeMode !== undefined) patch.wakeMode = choice(params, 'wakeMode', WakeMode);
  if (params.schedule !== undefined) patch.schedule = readSchedule(section(params, 'schedule'));
  if (params.payload !== undefined) patch.payload = readPayload(section(params, 'payload'));
  if (params.delivery !== undefined) patch.delivery = readDelivery(section(params, 'delivery'));
  return patch;
}

/** Payload and delivery are merged too, unless they become one of another kind. */
export function patched(job: CronJob, patch: CronJobPatch): CronJob {
  // A schedule is replaced whole, even by one of the same kind, so a patch must give it in full.
  const merged = { ...job, ...patch } as CronJob;
  // With the same kind, a patch of `{ kind: 'agentTurn', model: 'a/b' }` keeps the stored message.
  // With another kind, nothing of the old payload survives, and a missing text is then caught by
  // `refusalOf`.
  if (patch.payload?.kind === job.payload.kind)
    merged.payload = { ...job.payload, ...patch.payload } as typeof job.payload;
  if (patch.delivery && patch.delivery.mode === job.delivery?.mode) {
    merged.delivery = { ...job.delivery, ...patch.delivery };
  }
  // Runs after the merge, which has copied the nulls into the job. The key itself goes, so no null
  // is left in a `CronJob`.
  for (const name of Object.keys(patch) as (keyof CronJobPatch)[]) if (patch[name] === null) delete merged[name];
  return merged;
}

/** Returns why a job can't run at all. Whether its moment has passed is not checked. */
export function refusalOf({ id, payload, schedule, sessionTarget }: CronJob): CronRefusal | undefined {
  if (!isPlainId(id)) return CronRefusal.BadId;
  const isReminder = payload.kind === PayloadKind.SystemEvent;
  const text: string | undefined = isReminder ? payload.text : payload.message;
  if (!text?.trim()) return CronRefusal.EmptyMessage;
  // The main session takes reminders only; an agent turn needs a session of its own.
  if (sessionTarget === SessionTarget.Main && !isReminder) return CronRefusal.NeedsReminder;
  // Returns before the `nextRunOf` check at the end, which would call a moment in the past never
  // due.
  if (schedule.kind === ScheduleKind.At)
    return Number.isNaN(readMoment(schedule.at)) ? CronRefusal.BadMoment : undefined;
  // The negated comparison also catches NaN, which `everyMs < SHORTEST_INTERVAL_MS` would let
  // pass.
  if (schedule.kind === ScheduleKind.Every && !(schedule.everyMs >= SHORTEST_INTERVAL_MS)) {
    return CronRefusal.ShortInterval;
  }
  if (schedule.kind === ScheduleKind.Cron) {
    if (schedule.tz && !isTimeZone(schedule.tz)) return CronRefusal.UnknownZone;
    if (!isExpression(schedule.expr)) return CronRefusal.BadExpression;
  }
  // Finds expressions that are well formed but match no date, such as `0 0 30 2 *` for 30
  // February.
  return nextRunOf(schedule, 0, Date.now()) === null ? CronRefusal.NeverDue : undefined;
}

function readSchedule(params: Params): ScheduledTaskSchedule {
  const kind = choice(params, 'kind', ScheduleKind);
  if (kind === ScheduleKind.At) return { kind, at: requiredText(params, 'at') };
  if (kind === ScheduleKind.Every) {
    // A missing interval becomes 0, which `refusalOf` later reports as too short.
    const everyMs = optionalNumber(params, 'everyMs') ?? 0;
    return defined({ kind, everyMs, anchorMs: optionalNumber(params, 'anchorMs') });
  }
  // A blank zone counts as none, and the job then follows the zone of the computer.
  const tz = optionalText(params, 'tz')?.trim() || undefined;
  return defined({ kind, expr: requiredText(params, 'expr'), tz, staggerMs: optionalNumber(params, 'staggerMs') });
}

function readPayload(params: Params): ScheduledTaskPayload {
  const kind = choice(params, 'kind', PayloadKind);
  // A patch may leave out the text. `refusalOf` checks the whole job.
  if (kind === PayloadKind.SystemEvent) return defined({ kind, text: optionalText(params, 'text')! });
  const message = optionalText(params, 'message')!;
  const model = optionalText(params, 'model')?.trim() || undefined;
  return defined({ kind, message, model, timeoutSeconds: optionalNumber(params, 'timeoutSeconds') });
}

function readDelivery(params: Params): ScheduledTaskDelivery {
  // Unlike the mode, a `bestEffort` that is no boolean is ignored instead of refused.
  return defined({
    mode: choice(params, 'mode', DeliveryMode),
    channel: optionalText(params, 'channel'),
    to: optionalText(params, 'to'),
    accountId: optionalText(params, 'accountId'),
    bestEffort: typeof params.bestEffort === 'boolean' ? params.bestEffort : undefined,
  });
}

function section(params: Params, name: string): Params {
  const value = params[name];
  if (!isRecord(value)) throw new Error(`${name} must be a record`);
  return value;
}

function choice<Table extends Record<string, string>>(params: Params, name: string, table: Table): Table[keyof Table] {
  const value = params[name];
  if (isValueOf(table, value)) return value;
  throw new Error(`${name} must be one of ${Object.values(table).join(', ')}`);
}

/**
 * Null counts as not given. NaN and the infinities have the type `number`, so they need the second
 * test.
 */
function optionalNumber(params: Params, name: string): number | undefined {
  const value = params[name];
  if (value === undefined || value === null) return undefined;
  if (typeof value !== 'number' || !Number.isFinite(value)) throw new Error(`${name} must be a number`);
  return value;
}

/** Leaves out what is undefined, so that merging keeps the stored value. */
function defined<Value extends object>(value: Value): Value {
  // A key that is present but undefined would overwrite the stored value in a spread, so the key
  // has to go.
  return Object.fromEntries(Object.entries(value).filter(([, member]) => member !== undefined)) as Value;
}

function isExpression(text: string): boolean {
  // `readExpression` can reject a text by throwing or by returning undefined; both mean the same
  // here.
  try {
    return readExpression(text) !== undefined;
  } catch {
    return false;
  }
}

function isTimeZone(name: string): boolean {
  try {
    // The formatter is built only because its constructor throws a RangeError for an unknown zone.
    new Intl.DateTimeFormat('en', { timeZone: name });
    return true;
  } catch {
    return false;
  }
}

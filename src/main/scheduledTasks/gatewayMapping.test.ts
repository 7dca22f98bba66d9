/*
 * Pins the translation between the runtime's cron jobs and log entries and the tasks and runs of
 * the app. Most tests start from one minimal job and change a single top-level field, then compare
 * the mapped result. Reading and sending are checked apart, because reading fills gaps with
 * defaults while sending leaves them as they are.
 */
import type { CronJob, CronRunLogEntry } from '@shared/runtime';
import { expect, test } from 'vitest';
import {
  extractRunTitle,
  isInternalScheduledTaskJob,
  mapGatewayJob,
  mapGatewayRun,
  toGatewayDelivery,
  toGatewaySchedule,
} from './gatewayMapping';

/**
 * A change replaces a whole top-level field and is not merged into it. The empty time zone is
 * there on purpose for the mapping to drop, and the times 0 and 1 give fixed dates in 1970.
 */
const job = (changes: Partial<CronJob> = {}): CronJob => ({
  id: 'tea',
  name: 'Tea',
  enabled: true,
  schedule: { kind: 'cron', expr: '0 9 * * *', tz: '' },
  sessionTarget: 'isolated',
  wakeMode: 'now',
  payload: { kind: 'agentTurn', message: 'Make tea.' },
  state: {},
  createdAtMs: 0,
  updatedAtMs: 1,
  ...changes,
});

test("the runtime's own jobs are recognised by the beginning of their description or prompt", () => {
  const says = (message: string) => job({ payload: { kind: 'agentTurn', message } });
  // Leading spaces don't hide the marker, and the text may go on after it.
  expect(isInternalScheduledTaskJob(job({ description: ' [managed-by=memory-core] x' }))).toBe(true);
  expect(isInternalScheduledTaskJob(says(' __openclaw_memory_core_sweep'))).toBe(true);
  // A user's task that merely mentions the marker has to stay visible.
  expect(isInternalScheduledTaskJob(says('Explain __openclaw_memory_core_sweep'))).toBe(false);
});

test('a job without optional fields becomes a whole task', () => {
  // Missing values must come out as null and not be left out, since toEqual tells null from
  // undefined.
  expect(mapGatewayJob(job())).toEqual({
    id: 'tea',
    name: 'Tea',
    description: '',
    enabled: true,
    schedule: { kind: 'cron', expr: '0 9 * * *' },
    sessionTarget: 'isolated',
    wakeMode: 'now',
    payload: { kind: 'agentTurn', message: 'Make tea.' },
    delivery: { mode: 'none' },
    agentId: null,
    sessionKey: null,
    state: {
      nextRunAtMs: null,
      lastRunAtMs: null,
      lastStatus: null,
      lastError: null,
      lastDurationMs: null,
      runningAtMs: null,
      consecutiveErrors: 0,
    },
    createdAt: '1970-01-01T00:00:00.000Z',
    updatedAt: '1970-01-01T00:00:00.001Z',
  });
});

test('an unusable interval is read as a minute, but never sent', () => {
  const broken = { kind: 'every', everyMs: Number.NaN } as const;
  expect(mapGatewayJob(job({ schedule: broken })).schedule).toEqual({ kind: 'every', everyMs: 60_000 });
  // The broken value goes out as it came, so the default of a minute never replaces it on the way
  // to the gateway. For toEqual, NaN equals NaN.
  expect(toGatewaySchedule(broken)).toEqual(broken);
});

// The session key only fills in a missing channel. The second case takes both channel and target
// from it, the third keeps its own target, and the fourth has a key that names no known platform.
// In the last one the channel is already set, so the feishu group must not become the target of a
// qqbot delivery.
test.each([
  [{ mode: 'none', channel: 'feishu', to: 'x' }, 'feishu:group:c', { mode: 'none' }],
  [
    { mode: 'announce' },
    'agent:ops:dingtalk:group:c',
    { mode: 'announce', channel: 'dingtalk-connector', to: 'group:c' },
  ],
  [{ mode: 'announce', to: 'own' }, 'agent:ops:feishu:group:c', { mode: 'announce', channel: 'feishu', to: 'own' }],
  [{ mode: 'announce' }, 'agent:main:crubelai:1', { mode: 'announce' }],
  [{ mode: 'announce', channel: 'qqbot' }, 'agent:ops:feishu:group:c', { mode: 'announce', channel: 'qqbot' }],
] as const)('the delivery %j of a job in session %s is read as %j', (delivery, sessionKey, read) => {
  expect(mapGatewayJob(job({ delivery, sessionKey })).delivery).toEqual(read);
});

test("a delivery is sent with the runtime's name of the channel, and without a target if there is none", () => {
  expect(toGatewayDelivery()).toBeUndefined();
  expect(toGatewayDelivery({ mode: 'none', channel: 'feishu', to: 'x' })).toEqual({ mode: 'none' });
  // The empty account id has to vanish, as toEqual would report an empty string.
  expect(toGatewayDelivery({ mode: 'announce', channel: 'dingtalk', to: 'x', accountId: '' })).toEqual({
    mode: 'announce',
    channel: 'dingtalk-connector',
    to: 'x',
  });
});

test('a failed delivery makes a task fail only if it was to announce its result', () => {
  // Equal texts in both errors mark a run whose work succeeded and whose delivery alone failed.
  const state = { lastRunStatus: 'error', lastError: 'offline', lastDeliveryError: 'offline' };
  const read = (changes: Partial<CronJob>) => mapGatewayJob(job(changes)).state;
  // This job has no delivery, which counts as mode "none", so the failure is hidden.
  expect(read({ state })).toMatchObject({ lastStatus: 'success', lastError: null });
  const delivery = { mode: 'announce' } as const;
  expect(read({ state, delivery })).toMatchObject({ lastStatus: 'error', lastError: 'offline' });
  // Running outranks the last result, but the old error stays because only success clears it.
  expect(read({ state: { ...state, runningAtMs: 5 } })).toMatchObject({ lastStatus: 'running', lastError: 'offline' });
});

// Each entry gets the time 2000, which also forms the id "tea-2000" and serves as the start if
// there is no other. An unknown status such as "lost" counts as an error. When both errors are
// equal, the run succeeds and keeps only the delivery error.
test.each<[Partial<CronRunLogEntry>, object]>([
  [{ status: 'ok' }, { id: 'tea-2000', status: 'success', startedAt: '1970-01-01T00:00:02.000Z' }],
  [
    { status: 'ok', runAtMs: 1000 },
    { startedAt: '1970-01-01T00:00:01.000Z', finishedAt: '1970-01-01T00:00:02.000Z' },
  ],
  [{ action: 'started' }, { status: 'running', finishedAt: null }],
  [
    { action: 'finished', status: 'lost', error: 'x' },
    { status: 'error', error: 'x' },
  ],
  [
    { status: 'error', error: 'x', deliveryError: 'x' },
    { status: 'success', error: null, deliveryError: 'x' },
  ],
])('the log entry %j is the run %j', (entry, run) => {
  expect(mapGatewayRun({ ts: 2000, jobId: 'tea', ...entry })).toMatchObject(run);
});

test("a run is titled with its answer's first line, of at most 30 characters", () => {
  expect(extractRunTitle(`${'a'.repeat(30)}\nb`)).toBe('a'.repeat(30));
  // The ellipsis comes on top of the 30 characters.
  expect(extractRunTitle('a'.repeat(31))).toBe(`${'a'.repeat(30)}…`);
  // An empty first line gives no title, even if text follows.
  expect(extractRunTitle('\nb')).toBeUndefined();
});

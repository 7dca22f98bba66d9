/*
 * Runs the tracker with real stores on a test database, while the gateway, the materializer and
 * the late deletes are replaced by mocks and variables. Tests feed it tool calls, results and
 * session events, then check the listed states. Calling start again over the same database
 * imitates a restart: what was in memory is lost and the rows remain.
 */
import type { GatewayClientLike } from '@shared/runtime';
import { createTestDatabase } from '@support/database';
import { beforeEach, expect, test, vi } from 'vitest';
import type { SubagentChildSessionParams } from './childSessions';
import { SubagentMessageStore } from './subagentMessageStore';
import { SubagentRunStore } from './subagentRunStore';
import { SubagentTracker } from './subagentTracker';

const KEY = 'agent:main:subagent:ab-12';
const OTHER_KEY = 'agent:critic:subagent:cd-34';
/**
 * Pass null for a result without a key, since undefined would bring in the default.
 */
const accepted = (childSessionKey: unknown = KEY) => JSON.stringify({ status: 'accepted', childSessionKey });

let db: ReturnType<typeof createTestDatabase>;
let materialize: ReturnType<typeof vi.fn<(params: SubagentChildSessionParams, sessionId: string) => void>>;
let request: ReturnType<typeof vi.fn<(method: string, params?: object) => Promise<unknown>>>;
let online: boolean;
let late: string[];
let tracker: SubagentTracker;

/** Another process over the same database. */
function start(): SubagentTracker {
  // The materializer takes only OTHER_KEY, so runs with other keys get no session in the sidebar.
  return new SubagentTracker({
    runs: new SubagentRunStore(db),
    messages: new SubagentMessageStore(db),
    // Read at each call, so a test can go offline by changing the variable.
    getGatewayClient: () => (online ? ({ request } as unknown as GatewayClientLike) : null),
    materializer: { shouldMaterialize: ({ childSessionKey }) => childSessionKey === OTHER_KEY, materialize },
    deleteLater: keys => late.push(...keys),
  });
}

beforeEach(() => {
  db = createTestDatabase();
  materialize = vi.fn();
  request = vi.fn(async () => ({ messages: [{ role: 'assistant', content: 'Here.', timestamp: 5 }] }));
  online = true;
  late = [];
  tracker = start();
});

/**
 * Goes through the call and its result in the order the tracker needs. The spaces in the label
 * show that it is trimmed.
 */
const spawn = (id = 'call', result = accepted(), args: object = { task: 'Look.', label: ' Looking ' }) => {
  tracker.onToolStart(id, args as Record<string, unknown>, 'parent');
  tracker.onSpawnResult(id, result);
};
const states = () => tracker.listSubagentRuns('parent').map(({ id, status, label }) => [id, status, label]);

test.each([
  ['accepted', accepted(), 'running'],
  ['accepted without a key', accepted(null), 'error'],
  ['refused', '{"status":"refused","error":"no"}', 'error'],
])('records a spawn by its result: %s', (_, result, status) => {
  spawn('call', result);
  // The same result a second time must neither add a row nor change the status.
  tracker.onSpawnResult('call', result);
  expect(states()).toEqual([['call', status, 'Looking']]);
});

test('waits for a result that can be read, and knows no result without a call', () => {
  // An unreadable result leaves the call pending, so the readable one below can still record it.
  // The stranger had no call and is ignored.
  spawn('call', 'not JSON');
  tracker.onSpawnResult('stranger', accepted());
  expect(states()).toEqual([]);
  tracker.onSpawnResult('call', accepted());
  expect(states()).toEqual([['call', 'running', 'Looking']]);
});

test('what is done stays done, and a failed run may still end well', () => {
  spawn('a');
  spawn('b', accepted('agent:main:subagent:ef-56'));
  expect(tracker.tryMarkTerminalFromSessionKey(KEY, 'done')).toBe(true);
  // Returns true because the session belongs to a helper, although the status stays 'done'.
  expect(tracker.tryMarkTerminalFromSessionKey(KEY, 'error')).toBe(true);
  expect(tracker.tryMarkTerminalFromSessionKey('agent:main:subagent:ef-56', 'error')).toBe(true);
  expect(tracker.tryMarkTerminalFromSessionKey('agent:main:subagent:unknown', 'done')).toBe(false);
  expect(states().map(([, status]) => status)).toEqual(['done', 'error']);
  // The id contains ef-56, which is part of the second run's key, so its 'error' becomes 'done'.
  expect(tracker.tryMarkDoneFromAnnounceRunId('announce:v1:agent:main:subagent:ef-56:77')).toBe(true);
  // No run matches 0000, but the id still has the form of an announcement. The next one lacks the
  // prefix and is refused.
  expect(tracker.tryMarkDoneFromAnnounceRunId('announce:v1:agent:main:subagent:0000:77')).toBe(true);
  expect(tracker.tryMarkDoneFromAnnounceRunId('other:subagent:ef-56')).toBe(false);
  expect(states().map(([, status]) => status)).toEqual(['done', 'done']);
  tracker.onHelperBegins(KEY);
  expect(tracker.listSubagentRuns('parent')[0]).toMatchObject({ status: 'running', endedAt: null });
});

test('a restart ends what ran, keeps what was done, and takes up a task of its own again', () => {
  spawn('a');
  spawn('b', accepted(OTHER_KEY), { agentId: 'critic' });
  tracker.tryMarkTerminalFromSessionKey(OTHER_KEY, 'done');
  const [, sessionId] = materialize.mock.calls[0]!;
  tracker = start();
  // The call is known only from the history now. Its row supplies the status and the session id,
  // so the sidebar session is the same as before the restart.
  tracker.onHistorySpawnResult({
    toolCallId: 'b',
    args: {},
    resultText: accepted(OTHER_KEY),
    parentSessionId: 'parent',
  });
  expect(materialize).toHaveBeenLastCalledWith(expect.objectContaining({ runId: 'b', status: 'done' }), sessionId);
  // Run 'a' was still 'running' in the database and nothing in the new process took it up, so
  // listing it ends it as 'error'.
  expect(states().map(([, status]) => status)).toEqual(['error', 'done']);
  expect(tracker.keepsEvents(KEY)).toBe(true);
  expect(tracker.keepsEvents(OTHER_KEY)).toBe(false);
});

test('a session that the user has deleted does not come back with the history', () => {
  spawn('b', accepted(OTHER_KEY), { agentId: 'critic' });
  tracker.tryMarkTerminalFromSessionKey(OTHER_KEY, 'done');
  // This clears the reference in the row. A finished run without one is not given a session again,
  // hence the single call below.
  tracker.onSessionDeleted(materialize.mock.calls[0]![1]);
  tracker = start();
  const resultText = accepted(OTHER_KEY);
  tracker.onHistorySpawnResult({ toolCallId: 'b', args: {}, resultText, parentSessionId: 'parent' });
  expect(materialize).toHaveBeenCalledOnce();
});

test('reads a conversation afresh while it goes on, and stores it once it is over', async () => {
  spawn();
  const read = () => tracker.getSubTaskHistory('parent', 'call');
  const [first] = await read();
  expect(await read()).toEqual([first]);
  // While the run is active, both reads ask the gateway, yet the returned messages are equal.
  expect(request).toHaveBeenCalledTimes(2);
  tracker.tryMarkTerminalFromSessionKey(KEY, 'done');
  await read();
  await read();
  // The first read after the end makes the third request, and the second one is answered without
  // the gateway.
  expect(request).toHaveBeenCalledTimes(3);
  tracker = start();
  // With no client after a restart, the conversation can only come from the database.
  online = false;
  expect(await read()).toEqual([first]);
  expect(await tracker.getSubTaskHistory('another', 'unknown')).toEqual([]);
});

test('a deleted run stays deleted until it is called again, and its session goes as soon as it can', async () => {
  vi.useFakeTimers();
  spawn();
  // With no client the session can't be deleted at once. Its key is handed to deleteLater after
  // more than 14 and at most 16 seconds.
  online = false;
  expect(await tracker.deleteSubagentRun('another', 'call')).toBe(false);
  expect(await tracker.deleteSubagentRun('parent', 'call')).toBe(true);
  expect(await tracker.deleteSubagentRun('parent', 'call')).toBe(false);
  // Neither a late result nor the history may bring the deleted run back.
  tracker.onSpawnResult('call', accepted());
  tracker.onHistorySpawnResult({ toolCallId: 'call', args: {}, resultText: accepted(), parentSessionId: 'parent' });
  expect(states()).toEqual([]);
  await vi.advanceTimersByTimeAsync(14_000);
  expect(late).toEqual([]);
  await vi.advanceTimersByTimeAsync(2_000);
  expect(late).toEqual([KEY]);
  vi.useRealTimers();

  // A new call with the same id lifts the block, so the run is recorded again.
  spawn();
  expect(states()).toHaveLength(1);
  tracker.onSessionDeleted('parent');
  expect(states()).toEqual([]);
});

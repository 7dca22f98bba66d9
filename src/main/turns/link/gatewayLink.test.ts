/*
 * Runs the turn bench against a scripted gateway and checks what becomes of the link and its
 * running turns when connecting, closing, falling silent or waking goes wrong. A fresh gateway,
 * bench and session are built before each test, and most turn tests first let the gateway take a
 * prompt, then break the link, then look at the turn's outcome, the stored rows and the requests
 * the gateway received. The count of connections shows whether a client was reused, replaced or
 * held back. The last group tests the search for the client class among a module's exports,
 * without a gateway.
 */
import type { CoworkErrorKey } from '@shared/cowork/errors/texts';
import { Signal } from '@shared/signal';
import { ScriptedGateway } from '@support/scriptedGateway';
import { benchWithGateway, type TurnBench } from '@support/turns';
import { until } from '@support/until';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { t } from '../texts';
import { findGatewayClient } from './loadClient';

let gateway: ScriptedGateway;
let bench: TurnBench;
let session: string;

beforeEach(() => {
  gateway = new ScriptedGateway();
  bench = benchWithGateway(gateway);
  session = bench.createSession();
});

afterEach(() => {
  // One test installs fake timers, which the tests after it would otherwise inherit.
  vi.useRealTimers();
  bench.adapter.stopAllSessions();
  bench.adapter.disconnectGatewayClient();
});

/** A turn that the gateway has taken. */
async function startTurn() {
  const turn = bench.adapter.startSession(session, 'Hello?');
  // Many tests let the turn fail before they look at it, and without this handler that would count
  // as an unhandled rejection. The returned promise still rejects for the test.
  turn.catch(() => {});
  // An empty array is truthy, so the length is checked first. The wait then yields the requests
  // themselves.
  const [request] = await until(() => gateway.asked('chat.send').length > 0 && gateway.asked('chat.send'), 'the turn');
  const { idempotencyKey: runId, sessionKey } = request!.params;
  return { turn, runId, sessionKey };
}

const lastRow = () => bench.rows(session).at(-1);

test('makes one client for all who wait, and another for another version', async () => {
  // The two parallel calls share one pending start, and the third finds a client that already
  // fits, so the count stays at 1.
  await Promise.all([bench.adapter.ensureReady(), bench.adapter.ensureReady()]);
  await bench.adapter.ensureReady();
  expect(gateway.connections).toBe(1);
  const client = bench.adapter.getGatewayClient();
  bench.engine.version = '2';
  await bench.adapter.ensureReady();
  expect(gateway.connections).toBe(2);
  expect(bench.adapter.getGatewayClient()).not.toBe(client);
});

test('waits for a gateway that is slow to greet, but not for one that refuses the token', async () => {
  gateway.silent = true;
  const ready = bench.adapter.ensureReady();
  await until(() => gateway.connections, 'the client');
  // Until the handshake ends the client is merely pending, so callers get null although a
  // connection exists.
  expect(bench.adapter.getGatewayClient()).toBeNull();
  // This text does not match the pattern for refused access, so the attempt stays open, as it does
  // after a close before the handshake. "Forbidden" matches regardless of case and rejects at
  // once.
  gateway.refuse('connect timed out');
  gateway.close(1013, 'busy');
  gateway.refuse('Forbidden');
  await expect(ready).rejects.toThrow('Forbidden');
});

test.each([
  ['stops', { phase: 'error' as const }, 'OpenClaw engine is not running.'],
  ['has no token', { token: '' }, 'OpenClaw gateway connection info is incomplete (missing: token)'],
  ['brings no client', { clientEntryPath: import.meta.filename.replace('gatewayLink.test', 'rpcHealth') }, 'exports: '],
])('fails when the runtime %s', async (_, change, error) => {
  // The cases fail at successive steps: the phase check after the start, the check for complete
  // connection info, and the loading of the client from a module that has none.
  Object.assign(bench.engine, change);
  await expect(bench.adapter.ensureReady()).rejects.toThrow(error);
});

describe('a turn whose gateway is gone', () => {
  // An empty reason gives the general text for 1006 and a text of its own for 1009, while the
  // reason sent with 1012 is passed on unchanged.
  test.each([
    ['without a word', 1006, '', 'OpenClaw gateway client disconnected', 'coworkErrorGatewayDisconnected'],
    ['for a message too big', 1009, '', 'gateway closed (1009):', 'coworkErrorMessageTooLarge'],
    ['for a restart', 1012, 'service restart', 'service restart', 'coworkErrorServiceRestart'],
  ])('fails: %s', async (_, code, reason, error, key) => {
    const { turn } = await startTurn();
    gateway.close(code, reason);
    await expect(turn).rejects.toThrow(error);
    expect([bench.status(session), lastRow()]).toEqual(['error', `system: ${t(key as CoworkErrorKey)}`]);
    expect(bench.heard.at(-1)).toEqual(['error', session, error]);
    await until(() => gateway.connections === 2, 'the next link');
  });

  test('is ended there too, should the gateway have lost nothing but the link', async () => {
    const { turn, runId, sessionKey } = await startTurn();
    // The first abort gets this error for an answer, so the test waits for a second one with the
    // same run and session.
    gateway.answers['chat.abort'] = new Error('gateway client disconnected');
    gateway.close();
    await expect(turn).rejects.toThrow();
    await until(() => gateway.asked('chat.abort').length === 2, 'the word to the gateway');
    expect(gateway.asked('chat.abort')[1]?.params).toEqual({ runId, sessionKey });
  });

  test('names the memory that ran out, if it was this gateway', async () => {
    // The failure counts because its generation matches that of the lost gateway. Its exit code
    // 134 then takes precedence over the close code in the message.
    bench.engine.failure = { generation: 1, kind: 'heap_out_of_memory', detectedAt: 0, exitCode: 134 };
    const { turn } = await startTurn();
    gateway.close();
    await expect(turn).rejects.toThrow('gatewayFailureKind=heap_out_of_memory; generation=1; code=134');
  });

  test('ends with a gateway that is taken down, and no link comes back by itself', async () => {
    const { turn } = await startTurn();
    vi.useFakeTimers();
    bench.adapter.disconnectGatewayClient();
    await expect(turn).rejects.toThrow('service restart');
    // Taking the gateway down suppressed reconnects, so waking returns early. The minute that
    // follows would fire a reconnect that had been scheduled anyway.
    bench.adapter.onSystemResume();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(gateway.connections).toBe(1);
  });
});

describe('a link that fell silent', () => {
  /** An hour of sleep. */
  async function sleepAndWake() {
    const link = gateway.connections;
    // The silence is measured synchronously on resume, so the clock needs to be wrong for that one
    // call. Restoring it right after lets the next link record real times.
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3_600_000);
    bench.adapter.onSystemResume();
    vi.restoreAllMocks();
    // A new connection is counted before its handshake is done, hence the second condition.
    await until(() => gateway.connections > link && bench.adapter.getGatewayClient(), 'the next link');
  }

  test('is replaced, and the turn goes on', async () => {
    const { turn, runId, sessionKey } = await startTurn();
    // The gateway process is the same and reports the run as active, so the turn stays open and
    // takes the events raised over the new link.
    gateway.answers['sessions.list'] = { sessions: [{ key: sessionKey, hasActiveRun: true }] };
    await sleepAndWake();
    gateway.raise('agent', { runId, sessionKey, stream: 'assistant', data: { text: 'Still here.', call: 1 } });
    gateway.raise('chat', { runId, sessionKey, state: 'final', message: { content: 'Still here.' } });
    gateway.raise('agent', { runId, sessionKey, stream: 'lifecycle', data: { phase: 'end' } });
    await turn;
    expect(bench.rows(session)).toEqual(['user: Hello?', 'assistant: Still here.']);
  });

  test.each([
    ['done', 'completed', 'assistant: Hello!'],
    ['failed', 'error', `system: ${t('coworkErrorGatewayDisconnected')}`],
    ['timeout', 'idle', `assistant: ${t('taskTimedOut')}`],
  ])('tells of a run that ended meanwhile: %s', async (outcome, status, row) => {
    const { turn, runId, sessionKey } = await startTurn();
    // The end of this compaction is never raised, like an event lost with the link, and the turn
    // must finish without it.
    gateway.raise('agent', { runId, sessionKey, stream: 'compaction', data: { phase: 'start' } });
    const asked = { role: 'user', content: 'Hello?' };
    gateway.answers['chat.history'] = { messages: [asked, { role: 'assistant', content: 'Hello!' }] };
    gateway.answers['sessions.list'] = { sessions: [{ key: sessionKey, hasActiveRun: false, status: outcome }] };
    await sleepAndWake();
    // The catch lets one body serve outcomes that resolve the turn and those that reject it.
    await turn.catch(() => {});
    expect([bench.status(session), lastRow()]).toEqual([status, row]);
  });

  test('brings a stop along that came meanwhile, and nothing more of the old run', async () => {
    const { turn, runId, sessionKey } = await startTurn();
    // This runs up to its first wait before returning, so the old link is already closed when the
    // stop comes.
    const awake = sleepAndWake();
    bench.adapter.stopSession(session);
    await Promise.all([turn, awake]);
    expect(gateway.asked('chat.abort')).toMatchObject([{ params: { runId } }]);

    bench.adapter.continueSession(session, 'And now?').catch(() => {});
    await until(() => gateway.asked('chat.send')[1], 'the next turn');
    // The session key is the same as before, so the old run id is what marks this event as stale.
    gateway.raise('agent', { runId, sessionKey, stream: 'assistant', data: { text: 'Late.', call: 1 } });
    expect(lastRow()).toBe('user: And now?');
  });

  test('takes up the deletion of a conversation that broke off', async () => {
    // Keeps the first deletion unanswered until the link is down. It then fails, and the test
    // expects a second request.
    const broken = new Signal();
    gateway.answers['sessions.delete'] = () => broken.promise;
    await bench.adapter.ensureReady();
    bench.adapter.stopSession(session);
    bench.store.deleteSession(session);
    bench.adapter.onSessionDeleted(session);
    const awake = sleepAndWake();
    broken.fail(new Error('gateway client disconnected'));
    await awake;
    expect(gateway.asked('sessions.delete')).toHaveLength(2);
  });

  test('ends the turn when another gateway answers', async () => {
    const { turn } = await startTurn();
    // The handshake now reports another process number than the last one, so the turn is failed
    // instead of resumed.
    bench.engine.generation++;
    await sleepAndWake();
    await expect(turn).rejects.toThrow('service restart');
  });
});

describe('findGatewayClient', () => {
  class Other {
    start() {}
    stop() {}
    request() {}
  }
  // This class has none of the client's methods, so it can be found by name alone.
  const named = { GatewayClient: class GatewayClient {} }.GatewayClient;
  // In the first two rows the class with fitting methods comes first, yet the named one wins, so a
  // name outranks a shape. The arrow function in the later rows has no prototype to inspect and
  // must be passed over without an error.
  test.each([
    ['by its export', { x: Other, GatewayClient: named }, named],
    ['by its own name', { x: Other, y: named }, named],
    ['by what it can do', { a: 1, b: () => {}, c: Other }, Other],
    ['not at all', { a: 1, b: () => {} }, undefined],
  ])('finds the client %s', (_, exports, found) => {
    expect(findGatewayClient(exports)).toBe(found);
  });
});

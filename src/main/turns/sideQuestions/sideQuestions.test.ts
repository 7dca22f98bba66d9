/*
 * Runs side questions through the adapter against a scripted gateway and compares the `btwResult`
 * events that come out. `ask` and `stop` play the window, `tell` plays the runtime, and `outcomes`
 * reduces the collected results to id, status and answer or error. Each test gets a fresh bench
 * and session, so no pending question or remembered run id carries over. The cases cover refusals,
 * races between a result and its request, failures, the timeout and stopping.
 */
import type { CoworkBtwEntry } from '@shared/cowork/records';
import { ScriptedGateway } from '@support/scriptedGateway';
import { benchWithGateway, type TurnBench } from '@support/turns';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { t } from '../texts';

let gateway: ScriptedGateway;
let bench: TurnBench;
let session: string;
let results: CoworkBtwEntry[];

beforeEach(() => {
  // The code logs on nearly every path, so the console is muted to keep the test output readable.
  for (const method of ['log', 'debug', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
  gateway = new ScriptedGateway();
  bench = benchWithGateway(gateway);
  session = bench.createSession('/tmp');
  results = [];
  bench.adapter.on('btwResult', (_sessionId, result) => results.push(result));
});
afterEach(() => {
  bench.adapter.disconnectGatewayClient();
  // One test switches to fake timers. Restoring them here works even if that test fails halfway.
  vi.useRealTimers();
});

const ask = (runId: string, question = 'Why?') => bench.adapter.submitBtw(session, question, runId);
const stop = (runId: string) => bench.adapter.abortBtw(session, runId);
const key = () => `agent:main:crubelai:${session}`;
/**
 * The defaults form a complete, valid answer, so a test overrides just the field it is about, such
 * as `ts: 'now'` for a malformed one.
 */
const tell = (runId: string, more: object = {}) =>
  gateway.raise('chat.side_result', {
    kind: 'btw',
    runId,
    sessionKey: key(),
    question: 'Why?',
    text: 'So.',
    ts: 1,
    ...more,
  });
/**
 * A stopped question has neither answer nor error, so its third entry is undefined.
 */
const outcomes = () => results.map(({ runId, status, answer, error }) => [runId, status, answer ?? error]);

test('a question goes to the session and its answer comes back once, beside a running turn', async () => {
  // The turn is meant to stay running, so its promise is not awaited. The empty catch keeps a
  // later rejection, for example on disconnecting, from failing the test.
  void bench.adapter.startSession(session, 'work').catch(() => {});
  await vi.waitFor(() => expect(gateway.asked('chat.send')).toHaveLength(1));
  const turn = gateway.asked('chat.send')[0]!.params.idempotencyKey;
  // The id of the running turn is refused, since its events could no longer be told apart from the
  // question's.
  expect(await ask(turn)).toMatchObject({ success: false, error: t('coworkBtwRunConflict') });

  expect(await ask('q')).toEqual({ success: true, runId: 'q' });
  expect(gateway.asked('chat.send')[1]!.params).toEqual({
    sessionKey: key(),
    message: '/btw Why?',
    deliver: false,
    idempotencyKey: 'q',
    cwd: '/tmp',
  });
  expect(await ask('other')).toMatchObject({ error: t('coworkBtwAlreadyPending') });

  // What the question's run says never reaches the turn.
  const sessionKey = key();
  gateway.raise('agent', { runId: 'q', sessionKey, stream: 'assistant', data: { text: 'So.', call: 1 } });
  gateway.raise('chat', { runId: 'q', sessionKey, state: 'final' });
  tell('q');
  tell('q', { text: 'Again.' });
  // The question is settled by now, and its remembered id still keeps this late text out of the
  // turn's rows.
  gateway.raise('agent', { runId: 'q', sessionKey, stream: 'assistant', data: { text: 'Late.', call: 1 } });
  expect(outcomes()).toEqual([['q', 'answered', 'So.']]);
  expect(bench.rows(session)).toEqual(['user: work']);
  expect(bench.status(session)).toBe('running');
  expect(await ask('q')).toMatchObject({ error: t('coworkBtwRunConflict') });
});

test('only one of two questions asked at the same time gets through', async () => {
  // Both calls wait for the connection first. `a` then registers, and `b` finds the session's
  // place taken.
  const answers = await Promise.all([ask('a'), ask('b')]);
  expect(answers.map(({ success }) => success)).toEqual([true, false]);
});

test('an answer that overtakes the request counts, even if the request then fails', async () => {
  // The result is raised inside the gateway's handler, before the request is rejected. The catch
  // branch then finds `q` closed and reports success.
  gateway.answers['chat.send'] = () => {
    tell('q');
    return new Error('timeout');
  };
  expect(await ask('q')).toEqual({ success: true, runId: 'q' });
  expect(outcomes()).toEqual([['q', 'answered', 'So.']]);
});

test.each<[what: string, tell: () => void, outcome: unknown[][]]>([
  ['an error of the runtime', () => tell('q', { text: 'No key.', isError: true }), [['q', 'failed', 'No key.']]],
  ['an error without a word', () => tell('q', { text: ' ', isError: true }), [['q', 'failed', t('coworkBtwFailed')]]],
  ['a malformed answer', () => tell('q', { ts: 'now' }), [['q', 'failed', t('coworkBtwInvalidResult')]]],
  ['an answer for another conversation', () => tell('q', { sessionKey: 'agent:main:crubelai:x' }), []],
  ['an answer under the id of the runtime', () => tell('theirs'), [['q', 'answered', 'So.']]],
  [
    'an aborted run',
    () => gateway.raise('chat', { runId: 'q', state: 'aborted' }),
    [['q', 'failed', t('coworkBtwFailed')]],
  ],
  ['a lost gateway', () => gateway.close(), [['q', 'failed', t('coworkBtwDisconnected')]]],
  ['a deleted session', () => bench.adapter.onSessionDeleted(session), []],
])('%s', async (_what, happen, outcome) => {
  // Gives each case a second id, so that a result under `theirs` must reach the question asked as
  // `q`. An empty outcome means that no window was told: the question is either still pending or
  // was dropped with its session.
  gateway.answers['chat.send'] = { runId: 'theirs' };
  await ask('q');
  happen();
  expect(outcomes()).toEqual(outcome);
});

test('a question without an answer fails in the end', async () => {
  // The first question makes the connection with real timers. Fake ones are installed afterwards,
  // so the second question's timeout is created on the fake clock and its outcome has index 1.
  await ask('first');
  tell('first');
  vi.useFakeTimers();
  await ask('q');
  vi.runOnlyPendingTimers();
  expect(outcomes()[1]).toEqual(['q', 'failed', t('coworkBtwTimeout')]);
});

test('a stop counts when the gateway confirms it', async () => {
  await ask('q');
  expect(await stop('other')).toMatchObject({ success: false, error: t('coworkBtwNoPending') });
  // The gateway reports an abort, but of another run, so the stop is refused and `q` stays pending
  // for the next try.
  gateway.answers['chat.abort'] = { aborted: true, runIds: ['other'] };
  expect(await stop('q')).toMatchObject({ success: false, error: t('coworkBtwStopFailed') });

  gateway.answers['chat.abort'] = { aborted: true, runIds: ['q'] };
  // The second call sees that a stop is under way and returns without asking the gateway. That
  // leaves two abort requests in all: the unconfirmed one above and this confirmed one.
  const [first, second] = await Promise.all([stop('q'), stop('q')]);
  expect([first, second]).toMatchObject([
    { success: true, aborted: true },
    { success: true, aborted: false },
  ]);
  expect(gateway.asked('chat.abort')).toHaveLength(2);
  expect(outcomes()).toEqual([['q', 'stopped', undefined]]);
});

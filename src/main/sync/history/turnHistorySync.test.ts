/*
 * Drives the sync with fake timers and a made-up gateway. `asked` gathers the limit of each
 * request and `handled` the kind of each answer that was passed on, while `token` and `answer` let
 * a test change the turn or the reply midway.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { OpenClawTurnHistorySync } from './turnHistorySync';

let asked: number[];
/**
 * Undefined stands for a session without a running turn.
 */
let token: number | undefined;
let answer: () => Promise<unknown[] | undefined>;
let handled: string[];
let sync: OpenClawTurnHistorySync;

beforeEach(() => {
  vi.useFakeTimers();
  [asked, token, handled] = [[], 1, []];
  answer = async () => [];
  sync = new OpenClawTurnHistorySync({
    getTurn: () => (token ? { sessionKey: 'k', turnToken: token } : undefined),
    requestHistory(_key, limit) {
      asked.push(limit);
      return answer();
    },
    handleThinkingHistory: () => handled.push('thinking'),
    handleBackfillHistory: () => handled.push('backfill'),
  });
});
afterEach(() => void vi.useRealTimers());

test('many calls become one request, which asks for as much as they need', async () => {
  for (const id of ['a', 'b', 'c']) {
    // Each call comes 1_900 ms after the one before, within the delay of 2_000 ms, so it restarts
    // the timer and no request goes out yet.
    sync.scheduleToolResultBackfill('s', id);
    await vi.advanceTimersByTimeAsync(1_900);
  }
  sync.scheduleThinking('s', 'a');
  await vi.advanceTimersByTimeAsync(2_000);
  for (let id = 0; id < 9; id++) sync.scheduleThinking('s', `${id}`);
  await vi.advanceTimersByTimeAsync(250);
  // Three calls need 3 * 3 + 5 = 14 messages and one needs 8. Nine would need 32, which the
  // maximum cuts to 30.
  expect(asked).toEqual([14, 8, 30]);
  expect(handled).toEqual(['backfill', 'thinking', 'thinking']);
});

test('an answer for a turn that has ended or been replaced is dropped', async () => {
  sync.scheduleThinking('s', 'a');
  token = undefined;
  await vi.advanceTimersByTimeAsync(250);
  expect(asked).toEqual([]);
  token = 2;
  // The turn changes while the request is under way, so its answer arrives under another token.
  answer = async () => {
    token = 3;
    return [];
  };
  sync.scheduleThinking('s', 'a');
  await vi.advanceTimersByTimeAsync(250);
  expect([asked, handled]).toEqual([[8], []]);
});

test('results are tried again as long as the turn runs, thoughts are not', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  answer = () => Promise.reject(new Error('slow'));
  sync.scheduleThinking('s', 'a');
  sync.scheduleToolResultBackfill('s', 'b');
  await vi.advanceTimersByTimeAsync(4_500);
  // One request for thoughts at 250 ms, then two for results at 2_000 and 4_000 ms. The next would
  // follow at 6_000 ms, but dispose cancels it.
  expect(asked).toHaveLength(3);
  sync.dispose();
  await vi.advanceTimersByTimeAsync(9_000);
  expect(asked).toHaveLength(3);
});

// @vitest-environment happy-dom
import type { CoworkSession } from '@shared/cowork/records';
import { installTestBridge } from '@support/windowBridge';
import { coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { compactContext } from './compaction';
import {
  forgetContextUsageRefreshes,
  handleContextUsageUpdate,
  refreshContextUsage,
  scheduleContextUsageRefresh,
  scheduleFinalContextUsageRefresh,
} from './usage';

beforeEach(() => void vi.useFakeTimers());
// The timers and blocking times live in module variables and would carry over into the next test.
// They are cleared while the fake timers are still installed, as these created them.
afterEach(() => {
  forgetContextUsageRefreshes();
  vi.useRealTimers();
});

const usage = (sessionId: string, compactionCount: number) =>
  ({ sessionId, compactionCount, status: 'normal', updatedAt: 0 }) as const;

/**
 * The returned function counts the calls on all channels of this bridge.
 */
function install(answer: (sessionId: string) => unknown) {
  const bridge = installTestBridge({ 'cowork:session:contextUsage': answer });
  return () => bridge.calls.length;
}

test('many wishes for figures become few requests', async () => {
  const asked = install(id => ({ success: true, usage: usage(id, 0) }));
  // The three calls share the key of session, delay and mode, so each replaces the timer before it
  // and a single request remains.
  for (let i = 0; i < 3; i++) scheduleContextUsageRefresh('s', false);
  await vi.advanceTimersByTimeAsync(800);
  expect(asked()).toBe(1);
  // The second call finds the first one in flight and shares its answer, which makes one more
  // request.
  await Promise.all([refreshContextUsage('s'), refreshContextUsage('s')]);
  expect(asked()).toBe(2);
  scheduleFinalContextUsageRefresh('s', true);
  await vi.advanceTimersByTimeAsync(12_000);
  // The four final refreshes fire at 800, 2,500, 6,000 and 12,000 ms, and 2 + 4 = 6.
  expect(asked()).toBe(6);
});

test('a failure gives the runtime half a minute, except when the user asks', async () => {
  const asked = install(() => ({ success: false, error: 'busy' }));
  scheduleFinalContextUsageRefresh('s', true);
  await vi.advanceTimersByTimeAsync(12_000);
  // The failure at 800 ms blocks the session until 30,800 ms, so the three later timers end
  // without a request.
  expect(asked()).toBe(1);
  expect(await refreshContextUsage('s')).toBeNull();
  expect(asked()).toBe(2);
  await vi.advanceTimersByTimeAsync(30_000);
  // The manual failure at 12 seconds moved the end of the backoff to 42 seconds, which is exactly
  // now, so it no longer holds. The five-minute suppression still stops the automatic refresh, and
  // postRun lifts it.
  expect([await refreshContextUsage('s', { mode: 'auto' }), asked()]).toEqual([null, 2]);
  await refreshContextUsage('s', { mode: 'postRun' });
  expect(asked()).toBe(3);
});

test('a runtime without figures is not asked again by itself', async () => {
  const asked = install(() => ({ success: true, usage: null, source: 'unavailable' }));
  await refreshContextUsage('s', { mode: 'auto' });
  await refreshContextUsage('s', { mode: 'auto' });
  expect(asked()).toBe(1);
  // This lifts the suppression, and an unavailable answer sets a new one only in auto mode. The
  // third request is therefore the automatic one below.
  await refreshContextUsage('s', { mode: 'postRun' });
  await vi.advanceTimersByTimeAsync(5 * 60_000);
  await refreshContextUsage('s', { mode: 'auto' });
  expect(asked()).toBe(3);
});

test('a compaction is told once, and not one of long ago', () => {
  const told = (count: number, notify = true) => {
    handleContextUsageUpdate(usage('t', count), notify);
    return store.getState().cowork.notifiedCompactionBySessionId.t;
  };
  // Count 3 is only the baseline and 4 is told once. The silent 5 becomes the new baseline, so the
  // 5 after it is no increase.
  expect([told(3), told(4), told(4), told(5, false), told(5)]).toEqual([undefined, 4, 4, 4, 4]);
});

test('a compaction by hand tells its outcome and never blocks a session for good', async () => {
  // The second answer never settles, which leaves the watchdog as the only way out of the
  // compacting state.
  const answers = [{ success: true, compacted: false, usage: usage('s', 1) }, new Promise(() => {})];
  installTestBridge({ 'cowork:session:compactContext': () => answers.shift() });
  store.dispatch(
    coworkSlice.actions.setCurrentSession({ id: 's', status: 'idle', messages: [] } as unknown as CoworkSession),
  );
  const compacting = () => store.getState().cowork.compactingSessionIds;
  const first = compactContext('s');
  expect(compacting()).toEqual(['s']);
  expect(await first).toBe(true);
  expect(compacting()).toEqual([]);
  const { messages } = store.getState().cowork.currentSession!;
  expect(messages).toMatchObject([
    { type: 'system', metadata: { mode: 'manual', status: 'failed', compacted: false } },
  ]);

  void compactContext('s');
  // One second short of the watchdog's 130 the mark must still stand.
  await vi.advanceTimersByTimeAsync(129_000);
  expect(compacting()).toEqual(['s']);
  await vi.advanceTimersByTimeAsync(1_000);
  expect(compacting()).toEqual([]);
});

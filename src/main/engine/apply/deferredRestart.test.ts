/*
 * Runs the deferred restart on fake timers against a gateway whose business the tests switch. Each
 * test starts with a busy gateway and two requests, of which only the first may lead to a restart.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DeferredRestart } from './deferredRestart';

let isBusy: boolean;
let deferred: DeferredRestart;
const restart = vi.fn();

beforeEach(() => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  vi.useFakeTimers();
  restart.mockReset();
  isBusy = true;
  deferred = new DeferredRestart({ isGatewayBusy: () => isBusy, restart });
  deferred.schedule('first');
  deferred.schedule('second');
});
afterEach(() => {
  // Fails if a restart leaves its poll or its time limit running.
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

test('waits for the end of the work, then restarts once', () => {
  vi.advanceTimersByTime(60_000);
  expect(restart).not.toHaveBeenCalled();
  isBusy = false;
  vi.advanceTimersByTime(5000);
  expect(restart.mock.calls).toEqual([['deferred:first', { ignoreActiveWork: false }]]);
  expect(deferred.isPending).toBe(false);
});

test('waits longer than any turn may take, but not for ever', () => {
  // The gateway stays busy throughout, so only the time limit can bring this restart.
  vi.advanceTimersByTime(14_400_000);
  expect(restart).not.toHaveBeenCalled();
  vi.advanceTimersByTime(60_000);
  expect(restart.mock.calls).toEqual([['deferred:first', { ignoreActiveWork: true }]]);
});

/*
 * Runs the restart delays on fake timers, which also move `Date.now()`, so a delay can be measured
 * without waiting.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AutomaticRestart } from './automaticRestart';

const restart = vi.fn();
let automatic: AutomaticRestart;

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.useFakeTimers();
  restart.mockReset();
  automatic = new AutomaticRestart(restart);
});
afterEach(() => {
  vi.useRealTimers();
});

/** How long a crash keeps the gateway away, or false when it stays away. */
function crash() {
  if (!automatic.schedule()) return false;
  // A second call while a restart is pending must not use up an attempt, or the measured delays
  // would skip from 3000 to 10,000.
  automatic.schedule();
  const since = Date.now();
  vi.advanceTimersToNextTimer();
  return Date.now() - since;
}

test('waits longer after each crash and gives up after five', () => {
  expect([1, 2, 3, 4, 5, 6].map(crash)).toEqual([3000, 5000, 10_000, 20_000, 30_000, false]);
  expect(restart).toHaveBeenCalledTimes(5);
  // Without the reset, the sixth refusal would last.
  automatic.reset();
  expect(crash()).toBe(3000);
});

test('a stop takes the pending restart back', () => {
  automatic.schedule();
  automatic.cancel();
  vi.advanceTimersByTime(60_000);
  expect(restart).not.toHaveBeenCalled();
});

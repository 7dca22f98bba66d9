/*
 * Drives `scheduleReload` with fake timers and a page whose latest `loaded` listener the test can
 * call by hand, to check how reloads are spaced, merged and dropped.
 */
import type { Page } from '@shell/types';
import { expect, test, vi } from 'vitest';
import { scheduleReload } from './reload';

test('a page that ends again within five seconds comes back when they are over, whatever the clock says', () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
  let loaded = () => {};
  const reload = vi.fn();
  const page = {
    reload,
    on: (_event: string, callback: () => void) => {
      loaded = callback;
      return () => {};
    },
  } as unknown as Page;

  scheduleReload('a crash', page);
  vi.advanceTimersByTime(2_000);
  // Moves only the date. The interval is measured with `performance.now()`, so 3,000 ms still
  // remain.
  vi.setSystemTime(0);
  scheduleReload('a crash', page);
  scheduleReload('a crash', page);
  expect(reload).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(3_001);
  expect(reload).toHaveBeenCalledTimes(2);

  scheduleReload('a crash', page);
  loaded(); // the user has brought the window back
  vi.advanceTimersByTime(10_000);
  expect(reload).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});

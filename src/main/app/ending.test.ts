/*
 * Checks the shut-down with a faked shell whose listeners the tests call by hand, and with signals
 * emitted on the real process object. One test has a restore in progress, the other asks for the
 * end repeatedly while a stop step is still pending.
 */
import type { Shell } from '@shell/types';
import { afterEach, expect, test, vi } from 'vitest';
import { endInOrder } from './ending';
import { createLifecycle } from './lifecycle';
import { StopList } from './stop';

const SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP'] as const;

afterEach(() => {
  // The listeners sit on the test process itself and would otherwise reach into the next test.
  for (const signal of SIGNALS) process.removeAllListeners(signal);
  vi.restoreAllMocks();
});

test('nothing but a restore itself ends the program during a restore', () => {
  const listeners: Record<string, (cancel: () => void) => void> = {};
  const app = { on: (event: string, listener: () => void) => Object.assign(listeners, { [event]: listener }) };
  const quit = vi.fn();
  const lifecycle = { ...createLifecycle(), isDataMigrationRestoreInProgress: true, isQuitting: true };
  // Exit and quit share one mock, so a single expectation covers both.
  endInOrder({ app: { ...app, quit, exit: quit } } as unknown as Shell, lifecycle, new StopList());
  const cancel = vi.fn();
  listeners.quit!(cancel);
  expect(cancel).toHaveBeenCalledOnce();
  listeners.allWindowsClosed!(() => {});
  // Emitting only calls the listeners; no real signal is sent.
  process.emit('SIGTERM');
  expect(quit).not.toHaveBeenCalled();
});

test('however often and in whatever way it is asked, the program ends once, in order', async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  const listeners: Record<string, (cancel?: () => void) => void> = {};
  const exit = vi.fn();
  const quit = () => {
    const cancel = vi.fn();
    listeners.quit!(cancel);
    // True when the listener canceled the quit, as it does until the clean-up is finished.
    return cancel.mock.calls.length === 1;
  };
  const on = (event: string, listener: () => void) => {
    listeners[event] = listener;
  };
  const lifecycle = createLifecycle();
  const stopList = new StopList();
  let release = () => {};
  // Stays pending until the test calls release, which holds the shut-down open for the repeated
  // requests.
  const stop = vi.fn(() => new Promise<void>(resolve => (release = resolve)));
  stopList.onStop('gateway', stop);
  endInOrder({ app: { on, exit, quit } } as unknown as Shell, lifecycle, stopList);

  process.emit('SIGTERM');
  expect(lifecycle.isQuitting).toBe(true);
  expect(quit()).toBe(true);
  process.emit('SIGINT');
  if (process.platform !== 'darwin') listeners.allWindowsClosed!();
  expect(exit).not.toHaveBeenCalled();

  release();
  await vi.waitFor(() => expect(exit.mock.calls).toEqual([[0]]));
  expect(stop).toHaveBeenCalledOnce();
  expect(quit()).toBe(false);
  // SIGINT and SIGTERM have used up their one-time listeners, while SIGHUP was not emitted and
  // still has its own.
  expect(SIGNALS.map(signal => process.listenerCount(signal))).toEqual([0, 0, 1]);
});

/*
 * Runs a StopList with services that succeed, fail late or fail at once, and checks the order, the
 * logging and a repeated run.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { StopList } from './stop';

afterEach(() => void vi.restoreAllMocks());

test('services end in their order, also when one of them fails', async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  const logged = vi.spyOn(console, 'error').mockReturnValue();
  const ended: string[] = [];
  const list = new StopList();
  const failure = new Error('stuck');

  // The store is registered first and expected last, so the order of registration can't produce
  // the right result by chance.
  list.onStop('store', () => ended.push('store'));
  list.onStop('gateway', async () => {
    // If run() didn't await each service, the store would end during this pause, before the
    // gateway.
    await new Promise(resolve => setTimeout(resolve, 10));
    ended.push('gateway');
    throw failure;
  });
  list.onStop('scheduledTasks', () => {
    throw new Error('never set up');
  });
  list.onStop('tray', () => ended.push('tray'));
  list.onStop('tray', () => ended.push('second tray'));

  await list.run('quit');
  expect(ended).toEqual(['tray', 'second tray', 'gateway', 'store']);
  // Two services throw, but scheduledTasks has no text in the stop order, so only the gateway's
  // error is logged.
  expect(logged.mock.calls).toEqual([['[OpenClaw] Failed to stop gateway on quit:', failure]]);

  // The first run emptied the list, so nothing ends twice.
  await list.run('quit');
  expect(ended).toHaveLength(4);
});

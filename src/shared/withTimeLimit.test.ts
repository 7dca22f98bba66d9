/*
 * Checks the three outcomes of the race: value, failure and timeout.
 */
import { expect, test } from 'vitest';
import { withTimeLimit } from './withTimeLimit';

test('returns what the work returns, or fails once the time is over', async () => {
  expect(await withTimeLimit(Promise.resolve(3), 5, 'too late')).toBe(3);
  await expect(withTimeLimit(Promise.reject(new Error('locked')), 5, 'too late')).rejects.toThrow('locked');
  // This work never settles, so only the timer can end the wait.
  await expect(withTimeLimit(new Promise(() => {}), 5, 'too late')).rejects.toThrow('too late');
});

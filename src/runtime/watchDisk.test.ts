import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { watchDisk } from './watchDisk';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('tells of a disk that has been silent for a minute, and not of one that is slow', async () => {
  const silent = vi.fn();
  const answers: Array<() => void> = [];
  const look = () => new Promise<void>(resolve => answers.push(resolve));
  watchDisk('/', silent, look);
  for (let slow = 0; slow < 5; slow++) {
    await vi.advanceTimersByTimeAsync(50_000);
    answers.at(-1)!();
  }
  expect(silent).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(66_000);
  expect(silent).toHaveBeenCalledOnce();
});

/*
 * Checks with fake timers that a final text refused by a full disk is repeated, and that a newer
 * text takes its place.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { FINAL } from './rows';
import { MessageThrottle } from './throttle';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('writes the newest text of a final row once the disk has room, and no older one after it', () => {
  const written: unknown[] = [];
  let isFull = true;
  const throttle = new MessageThrottle({
    store: {
      updateMessage(_sessionId, _messageId, { content }) {
        if (isFull) throw Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
        written.push(content);
      },
      updateSession() {},
    },
    emitMessageUpdate() {},
    isStreaming: () => false,
  });
  throttle.writeFinal('s', 'm', 'Half', FINAL);
  vi.advanceTimersByTime(1_500);
  // 'Half' failed at 0 and 1,000 ms and would be due again at 2,000. This call cancels that, fails
  // at 1,500 and succeeds at 2,500.
  throttle.writeFinal('s', 'm', 'Whole', FINAL);
  isFull = false;
  vi.advanceTimersByTime(5_000);
  expect(written).toEqual(['Whole']);
});

/*
 * Checks how a streamed answer is scanned for its end, which payloads count as quota errors, and
 * how long the latest such error is kept.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { AnswerScan, extractQuotaErrorFromProxyErrorPayload, RecentQuotaError } from './answerScan';

/**
 * Comes before each ending in the table. Its empty `finish_reason` must not count as an end, and
 * its characters of several bytes test the decoding. It is one event, so each expected count is
 * one more than the ending itself has.
 */
const chunk = 'data: {"choices":[{"delta":{"content":"你好"},"finish_reason":""}]}\n\n';

afterEach(() => void vi.useRealTimers());

// The rows also fix which kind wins: `[DONE]` replaces `finish_reason` but not `message_stop`, and
// an error replaces `message_stop`. A comment is no event, and `"error":null` is no error.
test.each([
  ['data: [DONE]\n\n', 'done', 2],
  ['data: [DONE]', 'done', 2],
  ['data: {"choices":[{"finish_reason":"stop"}]}\r\n\r\ndata: [DONE]\r\n\r\n', 'done', 3],
  ['data: {"choices":[{"finish_reason":"stop"}]}\n\n', 'finish_reason', 2],
  ['event: message_stop\ndata: {}\n\ndata: [DONE]\n\n', 'message_stop', 3],
  ['data: {"type":"message_stop"}\n\ndata: {"error":{"message":"overloaded"}}\n\n', 'error', 3],
  ['event: error\ndata: broken', 'error', 2],
  [': a comment\n\n', null, 1],
  ['data: {"error":null}\n\n', null, 2],
])('an answer that closes with %j ends by %s', (end, kind, count) => {
  const onQuotaError = vi.fn();
  const scan = new AnswerScan(onQuotaError);
  // Single bytes, because a character or a line end can be split between chunks.
  for (const byte of Buffer.from(chunk + end)) scan.feed(Uint8Array.of(byte));
  // Closes an event that no blank line has ended, as in the row with a bare `data: [DONE]`.
  scan.end();
  expect([scan.terminalKind, scan.eventCount]).toEqual([kind, count]);
  // The errors in the table, `overloaded` and `broken`, end an answer without being quota errors.
  expect(onQuotaError).not.toHaveBeenCalled();
});

// The event name decides in doubtful cases: `code 40202` counts under `error` but not without it.
// Credit wording counts inside `error`, not inside `content`. Where the payload has no message,
// its whole text becomes the message.
test.each([
  ['{"type":"error","error":{"message":"no more","code":40201}}', '', { message: 'no more', code: 40201 }],
  ['{"error":"monthly credits used up"}', '', { message: 'monthly credits used up' }],
  ['{"code":40200}', 'error', { message: '{"code":40200}', code: 40200 }],
  ['code 40202', 'error', { message: 'code 40202' }],
  ['code 40202', '', null],
  ['{"content":"monthly credits used up"}', '', null],
  ['{"error":{"message":"overloaded"}}', '', null],
  ['[40201]', 'error', null],
  ['', 'error', null],
])('of %j with the event %j, the quota error is %j', (payload, event, error) => {
  expect(extractQuotaErrorFromProxyErrorPayload(payload, event)).toEqual(error);
});

test('hands out the latest quota error once, and only for a minute', () => {
  vi.useFakeTimers();
  const recent = new RecentQuotaError();
  const scan = new AnswerScan(error => recent.remember(error));
  // The blank line completes the event, so the error is reported without a call of `end`.
  scan.feed(Buffer.from('event: error\ndata: code 40202\n\n'));
  expect([recent.consume(), recent.consume()]).toEqual([{ message: 'code 40202' }, null]);
  recent.remember({ message: 'old' });
  // One millisecond past the minute, so the remembered error has just expired.
  vi.advanceTimersByTime(60_001);
  expect(recent.consume()).toBeNull();
});

/*
 * Pins how token counts and message times are worded.
 */
import { formatTokenCount } from '@window/services/tokenCount';
import { expect, test } from 'vitest';
import { formatMessageDateTime } from './format';

// 999_950 rounds to 1000k and does not move up to 1M.
test.each([
  [999, '999'],
  [1000, '1k'],
  [1500, '1.5k'],
  [999_950, '1000k'],
  [1_000_000, '1M'],
  [1_250_000, '1.3M'],
])('%i tokens are %s', (count, expected) => expect(formatTokenCount(count)).toBe(expected));

// Built from local parts, so it holds in any time zone.
test('tells a time to the minute, and nothing of what is none', () => {
  expect(formatMessageDateTime(new Date(2026, 0, 5, 0, 7).getTime())).toBe('2026/01/05 00:07');
  expect(formatMessageDateTime(Number.NaN)).toBe('');
});

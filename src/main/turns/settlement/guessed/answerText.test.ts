/*
 * Pins down how streamed texts are joined and when a shorter text counts as a restart. Each row of
 * the first table gives the known text, the new one and the mode, then the expected text and mode.
 */
import { expect, test } from 'vitest';
import { isSignificantAssistantStreamReset, mergeStreamingText } from './answerText';

test.each([
  ['Hel', 'Hello', 'unknown', 'Hello', 'snapshot'],
  ['Hello', 'Hel', 'unknown', 'Hello', 'snapshot'],
  ['lo', 'Hello', 'unknown', 'Hello', 'snapshot'],
  ['The end', 'end of it', 'unknown', 'The endend of it', 'delta'],
  ['Hello', 'Hel', 'snapshot', 'Hello', 'snapshot'],
  ['Hello', 'Bye', 'snapshot', 'Bye', 'snapshot'],
  ['One', ' two', 'delta', 'One two', 'delta'],
  ['One', 'One two', 'delta', 'One two', 'snapshot'],
  ['One', '', 'delta', 'One', 'delta'],
] as const)('%j and %j in mode %s are %j in mode %s', (previous, incoming, mode, text, next) => {
  expect(mergeStreamingText(previous, incoming, mode)).toEqual({ text, mode: next });
});

// Both limits are inclusive: 40 to 20 loses exactly 20 characters and half the length, while 40 to
// 21 loses only 19.
test.each([
  [40, 20, true],
  [40, 21, false],
  [30, 11, false],
  [5, 0, false],
  [10, 40, false],
])('from %i to %i characters the stream has begun anew: %s', (previous, next, reset) => {
  expect(isSignificantAssistantStreamReset(previous, next)).toBe(reset);
});

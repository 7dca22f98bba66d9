/*
 * Checks where the panel goes and how wide it gets, with both results joined in one string.
 */
import { expect, test } from 'vitest';
import { fitPanel } from './geometry';

// The limit lies at 740: less 420 for the conversation it leaves 320, which just suffices, while
// 739 doesn't.
test.each([
  [480, 1200, false, 'beside, 480'],
  [700, 1000, false, 'beside, 580'],
  [100, 740, false, 'beside, 320'],
  [480, 739, false, 'over, 739'],
  [480, 1200, true, 'over, 1200'],
])('a panel of %s px in a frame of %s px, enlarged: %s', (wanted, available, isExpanded, expected) => {
  const { width, isOver } = fitPanel(wanted, available, isExpanded);
  expect(`${isOver ? 'over' : 'beside'}, ${width}`).toBe(expected);
});

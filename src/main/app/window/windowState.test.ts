/*
 * Feeds stored values and work areas through the two exported functions and compares the results
 * with exact numbers.
 */
import { expect, test } from 'vitest';
import { normalizeAppWindowState, resolveInitialAppWindowState } from './windowState';

const area = (x: number, y: number, width: number, height: number) => ({ x, y, width, height });
const fullHd = area(0, 0, 1920, 1040);

// Each row holds the stored x, y, width and height, the work areas and the expected bounds. On the
// second display, the window's centre at 3700, 550 picks that area, and x is pulled back from 3000
// to 1920 + 1920 - 1400 = 2440.
test.each([
  ['first run', undefined, [fullHd], [320, 120, 1280, 800]],
  ['first run on a laptop', undefined, [area(0, 0, 1366, 728)], [139, 24, 1088, 680]],
  ['first run on a tiny display', undefined, [area(0, 0, 700, 500)], [-50, -50, 800, 600]],
  ['no display', undefined, [area(0, 0, 0, 0)], [39, 24, 1203, 752]],
  ['second display', [3000, 100, 1400, 900], [fullHd, area(1920, 0, 1920, 1040)], [2440, 100, 1400, 900]],
  ['off every display', [5000, 5000, 1000, 700], [fullHd], [460, 170, 1000, 700]],
  ['larger than the display', [undefined, undefined, 2400, 1500], [fullHd], [167, 24, 1587, 992]],
  ['half outside', [-100, -50, 1280, 800], [fullHd], [0, 0, 1280, 800]],
  ['too small', [100, 100, 500, 300], [fullHd], [100, 100, 800, 600]],
  ['on a display that is too small', [10, 10, 900, 700], [area(5, 6, 700, 500)], [5, 6, 800, 600]],
] as const)('%s', (_name, stored, areas, [x, y, width, height]) => {
  const value = stored && { x: stored[0], y: stored[1], width: stored[2], height: stored[3] };
  const state = resolveInitialAppWindowState(value, [...areas]);
  expect(state).toEqual({ x, y, width, height, isMaximized: false });
});

// A size that is a string, zero or NaN rejects the whole value, while a bad `x` is only dropped.
// `Math.round` takes halves upwards, so -2.5 becomes -2 and 900.5 becomes 901.
test.each([
  [null, undefined],
  ['text', undefined],
  [{ width: '1280', height: 800 }, undefined],
  [{ width: 0, height: 800 }, undefined],
  [{ width: Number.NaN, height: 800 }, undefined],
  [
    { x: '1', y: -2.5, width: 900.5, height: 700, isMaximized: 'true' },
    { y: -2, width: 901, height: 700, isMaximized: false },
  ],
  [
    { x: 1, y: 2, width: 900, height: 700, isMaximized: true },
    { x: 1, y: 2, width: 900, height: 700, isMaximized: true },
  ],
])('a stored value %j reads as %j', (stored, expected) => {
  expect(normalizeAppWindowState(stored)).toEqual(expected);
});

/*
 * Checks the panel's geometry with plain numbers, without a DOM. Results are flattened to x, y,
 * width and height, so each expectation reads as one row.
 */
import { expect, test } from 'vitest';
import {
  type CoworkBtwResizeDirection,
  getInitialCoworkBtwPanelGeometry,
  resizeCoworkBtwPanelGeometry,
} from './geometry';

const viewport = { width: 1000, height: 800 };
const asList = ({ x, y, width, height }: ReturnType<typeof getInitialCoworkBtwPanelGeometry>) => [x, y, width, height];

// In the first case the right edge is 1000 - 12 = 988, so x is 988 - 380 = 608. The third anchor
// would put the panel at 610 and -508, which is pulled back to 608 and 12.
test('the panel opens in the corner or above its anchor, and fits small viewports', () => {
  expect(asList(getInitialCoworkBtwPanelGeometry(viewport))).toEqual([608, 328, 380, 460]);
  expect(asList(getInitialCoworkBtwPanelGeometry(viewport, { right: 700, top: 600 }))).toEqual([320, 132, 380, 460]);
  expect(asList(getInitialCoworkBtwPanelGeometry(viewport, { right: 990, top: -40 }))).toEqual([608, 12, 380, 460]);
  expect(asList(getInitialCoworkBtwPanelGeometry({ width: 250, height: 300 }))).toEqual([12, 12, 226, 276]);
});

/**
 * Its right and bottom edges are both at 500, which the expected numbers below build on.
 */
const start = { x: 100, y: 100, width: 400, height: 400 };
test.each<[CoworkBtwResizeDirection, number, number, number[]]>([
  ['left', 500, 500, [200, 100, 300, 400]],
  ['left', -500, 0, [12, 100, 488, 400]],
  ['right', 5000, 0, [100, 100, 888, 400]],
  ['top-right', 10, 20, [100, 120, 410, 380]],
  ['bottom-left', -10, -500, [90, 100, 410, 260]],
])('dragging the %s handle by %s and %s', (direction, deltaX, deltaY, expected) => {
  expect(asList(resizeCoworkBtwPanelGeometry(start, deltaX, deltaY, direction, viewport))).toEqual(expected);
});

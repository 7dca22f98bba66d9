/*
 * Checks the offsets and limits of the window calculations, mainly at their edges.
 */
import { expect, test } from 'vitest';
import { getMessageWindowAround, getOlderMessageWindow, getPreservedMessageWindow } from './messageWindow';

// The optional last value is where the loaded messages ended: from 20 to 70 gives a limit of 50,
// not 100.
test.each([
  [60, 90, 120, { offset: 60, limit: 60 }],
  [60.9, 90, 120, { offset: 60, limit: 60 }],
  [-5, 90, 120, { offset: 0, limit: 120 }],
  [90, 90, 120, null],
  [130, 150, 120, null],
  [20, 90, 120, { offset: 20, limit: 50 }, 70],
  [95, 90, 120, null, 110],
])('a view from %d, refreshed from %d of %d messages', (previous, received, total, range, end?: number) => {
  expect(getPreservedMessageWindow(previous, received, total, end)).toEqual(range);
});

// Message 199 would centre at 174, but the last full page of 200 starts at 150. Page sizes are
// held between 30 and 100.
test.each([
  [120, 50, 200, { offset: 95, limit: 50 }],
  [199, 50, 200, { offset: 150, limit: 50 }],
  [10, 50, 20, { offset: 0, limit: 50 }],
  [100, 10, 200, { offset: 85, limit: 30 }],
  [100, 500, 200, { offset: 50, limit: 100 }],
  [Number.NaN, Number.NaN, 200, { offset: 0, limit: 50 }],
])('around message %d with pages of %d of %d', (index, pageSize, total, range) => {
  expect(getMessageWindowAround(index, pageSize, total)).toEqual(range);
});

// From offset 30 the limit shrinks to 30, so no loaded message is requested twice.
test('older pages end at the first message', () => {
  expect([getOlderMessageWindow(130), getOlderMessageWindow(30)]).toEqual([
    { offset: 80, limit: 50 },
    { offset: 0, limit: 30 },
  ]);
});

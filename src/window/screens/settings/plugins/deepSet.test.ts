/*
 * Runs deepSet over a table of records, paths and values, and checks that each call leaves the
 * given record as it was.
 */
import { expect, test } from 'vitest';
import { deepSet } from './deepSet';

test.each([
  [{ a: 1 }, 'b', 0, { a: 1, b: 0 }],
  [{ a: 1, b: 2 }, 'b', '', { a: 1 }],
  [{ a: 'text' }, 'a.b', false, { a: { b: false } }],
  [{ a: [1] }, 'a.b.c', 1, { a: { b: { c: 1 } } }],
  [{ a: {} }, 'a.__proto__.b', 1, { a: {} }],
])('%j with %s set to %j', (record, path, value, changed) => {
  // Copied before the call, because a change made in place would otherwise go unnoticed.
  const before = structuredClone(record);
  expect(deepSet(record, path, value)).toEqual(changed);
  expect(record).toEqual(before);
});

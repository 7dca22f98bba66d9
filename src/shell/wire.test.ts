/*
 * Checks that `findHoles` and `fillHoles` together carry `undefined` through JSON, and that a
 * hole's path can't change a prototype.
 */
import { expect, test } from 'vitest';
import { fillHoles, findHoles } from './wire';

test('what JSON cannot say is put back where it was', () => {
  const args = [undefined, { a: undefined, b: [1, undefined, { c: undefined }], d: new Date(0) }, 'x', undefined];
  const holes = findHoles(args);
  const travelled = JSON.parse(JSON.stringify(args));
  fillHoles(travelled, holes);
  // Strict equality matters: `toEqual` would also accept an object that lacks the key.
  expect(travelled).toStrictEqual([
    undefined,
    { a: undefined, b: [1, undefined, { c: undefined }], d: '1970-01-01T00:00:00.000Z' },
    'x',
    undefined,
  ]);
});

test('no path leads out of the message', () => {
  const message = [{}];
  fillHoles(message, [
    [0, '__proto__', 'toString'],
    [0, 'constructor', 'prototype', 'toString'],
    [0, '__proto__'],
    ['missing', 'deep'],
  ]);
  // Had a path reached `Object.prototype`, `toString` would be gone for every object.
  expect(String({})).toBe('[object Object]');
  expect(Object.getPrototypeOf(message[0])).toBe(Object.prototype);
});

/*
 * Pins down which texts count as tables and how rows are parsed.
 */
import { expect, test } from 'vitest';
import { detectCsv, parseCsv } from './csv';

// In the second row only the sixth line has three fields, and just five are looked at.
test.each([
  ['a,b\n1,2', undefined, true],
  ['a,b\n\n1,2\n1,2\n1,2\n1,2,3', undefined, true],
  ['a,b\n1,2,3', undefined, false],
  ['a,b', undefined, false],
  ['a\nb', undefined, false],
  ['no table', 'DATA.CSV', true],
])('%j of %j is a table: %j', (text, name, expected) => expect(detectCsv(text, name)).toBe(expected));

test('a cell may hold commas, and empty lines are no rows', () => {
  expect(parseCsv('a,b\n\n"x, y",2\n')).toEqual([
    ['a', 'b'],
    ['x, y', '2'],
  ]);
});

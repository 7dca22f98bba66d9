/*
 * Checks the form's logic without rendering: first how a schema is laid out as fields and groups,
 * then how typed text becomes a stored value and back.
 */
import { expect, test } from 'vitest';
import { fieldKind, fits, fromText, toText } from './fieldValue';
import { collectFieldPaths, valueAt } from './layout';

test('fields stand in the order of their hints, groups show one level', () => {
  const text = { type: 'string' };
  // The top-level 'enabled' and the entry that is no schema are skipped, and so is the group
  // without children. The 'enabled' inside the group stays, and 'deep' is listed as one field, not
  // opened further.
  const properties = {
    enabled: { type: 'boolean' },
    zebra: text,
    apple: text,
    last: text,
    free: { type: 'object' },
    empty: { type: 'object', properties: {} },
    group: { type: 'object', properties: { enabled: text, b: text, a: text, deep: { properties: {} } } },
    broken: 'no schema',
  };
  const hints = { last: { order: 0 }, 'group.a': { order: 1 } };
  expect(collectFieldPaths({ properties }, hints)).toEqual({
    topLevelFields: ['last', 'apple', 'free', 'zebra'],
    groups: [{ key: 'group', children: ['group.a', 'group.enabled', 'group.b', 'group.deep'] }],
  });
  expect(collectFieldPaths({}, {})).toEqual({ topLevelFields: [], groups: [] });
  expect(valueAt({ group: { a: 0 } }, 'group.a')).toBe(0);
});

test.each([
  [{ type: 'integer' }, '5', 5],
  [{ type: 'integer' }, '5.5', '5.5'],
  [{ type: 'number' }, '5.', '5.'],
  [{ type: 'number' }, 'five', 'five'],
  [{ type: 'array', items: { type: 'string' } }, 'a\nb', ['a', 'b']],
  [{ type: 'array', items: { type: 'number' } }, '[1, 2]', [1, 2]],
  [{ type: 'object' }, '{"a": 1', '{"a": 1'],
  [{ type: 'string' }, ' ', undefined],
])('a field for %j turns %j into %j', (schema, text, value) => {
  const kind = fieldKind(schema);
  expect(fromText(kind, text)).toEqual(value);
  // In these rows a string result means that the text did not fit and was kept, so fits must
  // reject it; toText must then return it unchanged for correction.
  expect(value === undefined || fits(kind, value)).toBe(typeof value !== 'string');
  if (typeof value === 'string') expect(toText(kind, value)).toBe(text);
});

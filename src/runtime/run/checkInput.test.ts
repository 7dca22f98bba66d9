/*
 * Checks that input is repaired only when the result matches the schema, and that the error names
 * the field.
 */
import { expect, test } from 'vitest';
import { inputProblem, meantInput } from './checkInput';

const schema = {
  type: 'object',
  properties: {
    path: { type: 'string' },
    offset: { type: 'integer', minimum: 1 },
    edits: { type: 'array', items: { type: 'object', required: ['oldText'] } },
  },
  required: ['path'],
};

// The text '[1]' stays text, because input that already matches is returned before any repair.
test.each<[string, Record<string, unknown>, Record<string, unknown>]>([
  ['right input', { path: '[1]', more: null }, { path: '[1]', more: null }],
  ['null for what is left out', { path: 'a', offset: null }, { path: 'a' }],
  ['a number as text', { path: 'a', offset: '2' }, { path: 'a', offset: 2 }],
  ['a list as text', { path: 'a', edits: '[{"oldText":"x"}]' }, { path: 'a', edits: [{ oldText: 'x' }] }],
  ['one thing for a list of one', { path: 'a', edits: { oldText: 'x' } }, { path: 'a', edits: [{ oldText: 'x' }] }],
])('takes %s as it was meant', (_case, input, meant) => {
  expect(meantInput(schema, input)).toEqual(meant);
});

// One field beyond repair undoes the others: offset '2' stays text beside the null path. The text
// '0' would become 0, which is below the minimum of 1.
test.each<[Record<string, unknown>, string]>([
  [{ path: null, offset: '2' }, 'path must be string'],
  [{ path: 'a', offset: '0' }, 'offset must be integer'],
  [{ path: 'a', edits: 'x' }, 'edits must be array'],
])('leaves wrong input as it is: %j', (input, problem) => {
  expect(meantInput(schema, input)).toBe(input);
  expect(inputProblem(schema, input)).toBe(problem);
});

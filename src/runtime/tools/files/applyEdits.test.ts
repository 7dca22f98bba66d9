/*
 * Checks what edits make of a text, which message a refusal carries, and which positions come back
 * as `changes`. Line ends are a main theme: an edit matches whether text or model uses LF or CRLF,
 * and inserted lines take the kind that prevails in the text.
 */
import { expect, test } from 'vitest';
import { applyEdits } from './applyEdits';

// The last row keeps `$&`, `$'` and `$$` literal, which `String.replace` would expand in a
// replacement string. In the row with 'ab', the second edit only matches what the first one has
// produced.
test.each([
  { text: 'a b a', edits: [{ oldText: 'a', newText: 'c', replaceAll: true }], result: 'c b c' },
  { text: 'a\r\nb\r\nc\r\n', edits: [{ oldText: 'a\nb', newText: 'x\ny\nz' }], result: 'x\r\ny\r\nz\r\nc\r\n' },
  { text: 'a\nb\r\nc\r\nd\n', edits: [{ oldText: 'b\nc\nd', newText: 'e' }], result: 'a\ne\n' },
  { text: 'a\nb\r\nc\nd\n', edits: [{ oldText: 'd', newText: 'd\ne' }], result: 'a\nb\r\nc\nd\ne\n' },
  { text: 'a\nb\n', edits: [{ oldText: 'a\r\nb', newText: 'c' }], result: 'c\n' },
  { text: 'a\nb\n', edits: [{ oldText: 'a\r\nb', newText: 'c\r\nd' }], result: 'c\nd\n' },
  {
    text: 'ab',
    edits: [
      { oldText: 'a', newText: 'cc' },
      { oldText: 'ccb', newText: 'd' },
    ],
    result: 'd',
  },
  { text: '$1 $&', edits: [{ oldText: '$1', newText: "$& $' $$" }], result: "$& $' $$ $&" },
])('$edits in $text', ({ text, edits, result }) => {
  expect(applyEdits(text, edits).text).toBe(result);
});

// `toThrow` with a string looks for a part of the message, so each row names only the telling
// piece.
test.each([
  { text: 'a\nb\na\n', oldText: 'a', says: '2 times (lines 1, 3)' },
  { text: 'a', oldText: '', says: 'oldText is empty' },
  {
    text: 'import x\n\nfunction  add(a, b) {\n\treturn a + b;\n}\n',
    oldText: 'function add(a, b) {\n  return a + b;\n}',
    says: 'The nearest lines (from line 3):\nfunction  add(a, b) {\n\treturn a + b;\n}',
  },
  { text: 'one\nsay hello world\n', oldText: 'helo', says: 'The nearest lines (from line 2):\nsay hello world' },
  { text: `say hello world${'x'.repeat(90_000)}\n`, oldText: 'say helo world', says: 'characters left out' },
  {
    text: 'a\nit’s “so” – yes\n',
    oldText: `it's "so" - yes`,
    says: 'The nearest lines (from line 2):\nit’s “so” – yes',
  },
  { text: 'something else\n', oldText: 'nowhere near', says: 'Nothing in it looks alike' },
])('refuses $oldText: $says', ({ text, oldText, says }) => {
  expect(() => applyEdits(text, [{ oldText, newText: 'new' }])).toThrow(says);
});

test('makes edits in many places at once', () => {
  const edits = [
    { oldText: 'a', newText: 'xx', replaceAll: true },
    { oldText: 'b', newText: 'y', replaceAll: true },
  ];
  // With 40,000 places for each edit, comparing every place with every earlier change would take
  // 1.6 billion steps.
  const { text, changes } = applyEdits('a b\n'.repeat(40_000), edits);
  expect(text).toBe('xx y\n'.repeat(40_000));
  expect(changes.slice(-2).map(({ start, end }) => text.slice(start, end))).toEqual(['xx', 'y']);
});

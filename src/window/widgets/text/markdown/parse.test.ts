/*
 * Checks that a text parsed bit by bit ends in the same blocks as one parsed at once, that closed
 * blocks are reused, and that references are recognised.
 */
import { describe, expect, test } from 'vitest';
import { hasReferences, type ParsedMarkdown, parseMarkdown } from './parse';

/**
 * Holds blocks whose extent shows only later, such as a lazy quote, a Setext heading and formulas
 * with lines that look like lists.
 */
const TEXT = `# Title

A paragraph that
goes on, with $x^2$ and $5 and $10.

- one
- two

  still two
- three

\`\`\`js
const a = '# no heading';

const b = 2;
\`\`\`

| a | b |
|---|---|
| 1 | 2 |

\\[
  y = \\frac{1}{2}

$$
a
- b
$$, where \\[
# c
+ d
\\].

> quoted
lazily

1. first
2. second

Setext
===

The end, see [it](file:///tmp/my file.md).`;

/**
 * Positions are left out, since a resumed parse counts them from the first open block.
 */
const shapeOf = ({ blocks }: ParsedMarkdown) =>
  JSON.stringify(blocks, (key, value) => (key === 'position' || key === 'spread' ? undefined : value));

describe('a text that grows', () => {
  test.each([1, 3, 7, 50])('gives the same blocks as the whole text, %i characters at a time', step => {
    let parsed = parseMarkdown('');
    // The last `end` may lie beyond the text, so that the final step holds all of it.
    for (let end = step; end < TEXT.length + step; end += step) parsed = parseMarkdown(TEXT.slice(0, end), parsed);
    expect(shapeOf(parsed)).toBe(shapeOf(parseMarkdown(TEXT)));
  });

  test('keeps its closed blocks, and begins anew when it was rewritten', () => {
    const first = parseMarkdown('one\n\ntwo');
    const grown = parseMarkdown('one\n\ntwo more\n\nthree', first);
    expect(grown.blocks[0]).toBe(first.blocks[0]);
    expect(grown.blocks).toHaveLength(3);
    expect(parseMarkdown('other', grown).blocks).toHaveLength(1);
  });
});

test.each([
  ['see [a][b]\n\n[b]: https://example.com', true],
  ['note[^1]\n\n[^1]: below', true],
  ['an [array]: text in a line', false],
])('%j points to another place: %s', (text, expected) => expect(hasReferences(text)).toBe(expected));

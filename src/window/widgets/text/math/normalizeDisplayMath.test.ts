/*
 * Checks each notation against the dollars expected for it, and that prices, code and addresses
 * come through unchanged. Some results end in line breaks, because a formula over several lines is
 * joined and its breaks follow it.
 */
import { expect, test } from 'vitest';
import { normalizeDisplayMath } from './normalizeDisplayMath';

test.each([
  ['\\( a + b \\)', '$$a + b$$'],
  ['\\[\n  a\n\\] then', '$$$a$$$\n\n then'],
  ['$$ a\n+ b $$', '$$$a + b$$$\n'],
  ['> $$\n> a\n> $$', '> $$$a$$$\n\n'],
  ['$x$ and $5 or $10', '$$x$$ and $5 or $10'],
  ['a $$$$ place, by main\\(\\)', 'a \\$\\$\\$\\$ place, by main\\(\\)'],
  ['`$a` $$ open', '`$a` \\$\\$ open'],
  ['```sh\necho \\[ $HOME \\] $PATH\n```', '```sh\necho \\[ $HOME \\] $PATH\n```'],
  ['```sh\necho $a$', '```sh\necho $a$'],
  ['1. ```sh\n   $a$\n\n   $b$\n   ```\n\\(c\\)', '1. ```sh\n   $a$\n\n   $b$\n   ```\n$$c$$'],
  ['https://example.com/?$top=1 and $2', 'https://example.com/?$top=1 and $2'],
])('%j', (text, expected) => expect(normalizeDisplayMath(text)).toBe(expected));

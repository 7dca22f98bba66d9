/*
 * Pins down which texts count as a request.
 */
import { expect, test } from 'vitest';
import { asksForSomething } from './Heartbeats';

// The text with #5 counts, as no space follows its hash.
test.each([
  ['', false],
  ['# Checks\n\n<!-- none\nyet -->\n##\n', false],
  ['# Checks\n- Look at the mail', true],
  ['#5 must be mended', true],
  ['<!-- a --> Water the plants', true],
])('%j asks for something: %s', (text, expected) => {
  expect(asksForSomething(text)).toBe(expected);
});

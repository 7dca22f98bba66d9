/*
 * Checks that headers are left out of both sides, and that unlike texts are refused.
 */
import { expect, test } from 'vitest';
import { parseDiff } from './parseDiff';

test('takes a diff apart', () => {
  const text = 'diff --git a b\n--- a\n+++ b\n@@ -1,3 +1,3 @@\n same\n-old\n+new\n\n last';
  expect(parseDiff(text)).toEqual({
    original: 'diff --git a b\nsame\nold\n\nlast',
    modified: 'diff --git a b\nsame\nnew\n\nlast',
  });
});

// The second has two marked lines of five, 0.4, which is too few.
test.each(['+ one\n+ two', '- a list\n+ of\nthings that\nare no\nchanges', 'plain text'])('%j is no diff', text =>
  expect(parseDiff(text)).toBeUndefined(),
);

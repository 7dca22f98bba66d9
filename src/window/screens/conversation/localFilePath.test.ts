/*
 * Pins how an answer's link becomes a path, with `/w` as working directory.
 */
import { expect, test } from 'vitest';
import { createAnswerResolver } from './localFilePath';

// In the sandbox case the address gives nothing, so the link's text is resolved.
test.each([
  ['src/a.ts', '', '/w/src/a.ts'],
  ['file:///b/a%20b.md', '', '/b/a b.md'],
  ['file:///other%20project/::/src/a.ts#L3', 'a', '/other project/src/a.ts'],
  ['sandbox:/mnt/data/report.md', 'report.md', '/w/report.md'],
  ['sandbox:x', '', undefined],
])('the link %j with the text %j leads to %j', (address, text, path) => {
  expect(createAnswerResolver('/w')(address, text)).toBe(path);
});

/*
 * Pins down how paths are read from tokens, file addresses and links, and how they are made
 * absolute, filtered and compared. Most cases are tables of input and expected result, so a new
 * spelling needs only a new row.
 */
import { expect, test } from 'vitest';
import {
  isIgnoredArtifactPath,
  isPathInsideDirectory,
  normalizeArtifactFilePath,
  normalizeFilePathForDedup,
  resolveLocalHrefPath,
  toAbsoluteArtifactPath,
} from './paths';

// A query or fragment is cut only after something like a file extension. In the last row "#1" and
// "?" follow plain words and stay, while "#top" follows ".md" and goes.
test.each([
  [' MEDIA: /tmp/out/a.png', '/tmp/out/a.png'],
  ['media:/tmp/out/a.png', '/tmp/out/a.png'],
  ['/projects/site/MEDIA: /tmp/a.png', '/tmp/a.png'],
  ['MEDIA:   ', ''],
  ['file:///C:/Users/a%20b/x.png?raw=1', 'C:/Users/a b/x.png'],
  ['localfile:///tmp/page.html#top', '/tmp/page.html'],
  ['file://server/share/a.png', 'server/share/a.png'],
  ['file:/tmp/a.png', '/tmp/a.png'],
  ['/tmp/100%.md', '/tmp/100%.md'],
  ['/tmp/Report #1/What now?/a.md#top', '/tmp/Report #1/What now?/a.md'],
])('%j is the path %j', (text, path) => {
  expect(normalizeArtifactFilePath(text)).toBe(path);
});

// Joining does not resolve "..", and a blank directory leaves the path as it was.
test.each([
  ['./out/index.html', '/projects/', '/projects/out/index.html'],
  ['../x.md', '/projects', '/projects/../x.md'],
  ['~/notes.md', '/projects', '~/notes.md'],
  ['C:\\data\\a.csv', '/projects', 'C:\\data\\a.csv'],
  ['file:///C:/a.md', '/projects', 'C:/a.md'],
  ['a.md', ' ', 'a.md'],
])('%j in %j is %j', (path, directory, absolute) => {
  expect(toAbsoluteArtifactPath(path, directory)).toBe(absolute);
});

// A bare name such as "report.pdf" has no separator and is not taken as a path. The "%2520" row is
// decoded twice, first to "%20" and then to a space.
test.each([
  ['<./a b.md>', './a b.md'],
  ['#intro', undefined],
  ['//example.com/a.md', undefined],
  ['https://example.com/a.md', undefined],
  ['mailto:a@example.com', undefined],
  ['C:\\work\\a.docx', 'C:\\work\\a.docx'],
  ['FILE:///tmp/a%2520b.md', '/tmp/a b.md'],
  ['report.pdf', undefined],
  ['docs/report.pdf', 'docs/report.pdf'],
  ['~', '~'],
])('a link to %j leads to %j', (href, path) => {
  expect(resolveLocalHrefPath(href)).toBe(path);
});

test('hidden and vendored files are ignored, wherever the path begins', () => {
  const ignored = ['/proj/.git/config.json', '~/.config/app.json', '/proj/.env.md', 'C:\\a\\Node_Modules\\b.js'];
  // Lists the paths that were not ignored, so a failure names them.
  expect(ignored.filter(path => !isIgnoredArtifactPath(path))).toEqual([]);
  expect(isIgnoredArtifactPath('../docs/a.md')).toBe(false);
});

test('a directory holds its files, however they are written, and not those of a neighbour', () => {
  expect(isPathInsideDirectory('file:///projects/site/a%20b.html', '/projects/site/')).toBe(true);
  expect(isPathInsideDirectory('c:\\Projects\\a.md', 'C:/projects')).toBe(true);
  expect(isPathInsideDirectory('/a.md', '/')).toBe(true);
  // The parent is compared with a slash at its end, otherwise "site" would also match "site2".
  expect(isPathInsideDirectory('/projects/site2/a.html', '/projects/site')).toBe(false);
  expect(isPathInsideDirectory('/projects/a.html', '')).toBe(false);
  expect(normalizeFilePathForDedup('/projects/./a//b.md')).toBe('/projects/a/b.md');
});

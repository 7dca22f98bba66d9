/*
 * Checks the way from a link's address to a path and back: encoding file links before the text is
 * parsed, telling local paths from other addresses, resolving relative ones and finding the source
 * of an image. The functions work on strings alone, so the paths need not exist.
 */
import { describe, expect, test } from 'vitest';
import { isLikelyLocalFilePath, looksLikeDirectory, pathOfAddress, safeUrlTransform, toFileHref } from './addresses';
import { encodeFileUrlsInMarkdown } from './encodeFileUrls';
import { resolveMarkdownImageSrc } from './imageSrc';
import { createDirectoryResolver, createMarkdownFileResolver, normalizeDotSegments } from './localPaths';

describe('links to files', () => {
  // A backslash is an escape to drop in `/my\_notes`, but a separator after a drive letter, where
  // it becomes `%5C`. A line break within an address ends the search, so the `a b` after it stays
  // unencoded.
  test.each([
    ['[r](file:///Users/me/My Docs/r.pdf)', '[r](file:///Users/me/My%20Docs/r.pdf)'],
    ['[r]( <file:///a b> )', '[r]( <file:///a%20b> )'],
    ['[r](file:///p/(draft).md) after', '[r](file:///p/%28draft%29.md) after'],
    ['[r](file:///a b.md "Its title")', '[r](file:///a%20b.md "Its title")'],
    ['[r](file:///at 10\u202fAM\u3000.png)', '[r](file:///at%2010%E2%80%AFAM%E3%80%80.png)'],
    ['[r](file:///my\\_notes\\).md)', '[r](file:///my_notes%29.md)'],
    ['[r](file:///C:\\_me\\a.md)', '[r](file:///C:%5C_me%5Ca.md)'],
    ['[r](file:///cut\noff) [s](file:///a b)', '[r](file:///cut\noff) [s](file:///a b)'],
    ['[r](file:///a%20b/100%.md)', '[r](file:///a%20b/100%25.md)'],
    ['[r](https://example.com/a b)', '[r](https://example.com/a b)'],
  ])('%j', (text, expected) => expect(encodeFileUrlsInMarkdown(text)).toBe(expected));

  // `report.pdf` and `example.com` have the same form, and only the list of domain endings tells
  // them apart.
  test.each([
    ['report.pdf', true],
    ['example.com', false],
    ['docs/readme', true],
    ['notes', false],
    ['C:\\a.txt', true],
    ['mailto:a@b.de', false],
    ['', false],
  ])('%j is local: %s', (address, expected) => expect(isLikelyLocalFilePath(address)).toBe(expected));

  // A drive path gets a slash before its letter in the address, which has to go again on the way
  // back.
  test.each(['/tmp/a b/100%.md', '/tmp/说明.md', 'C:/Users/me/a.txt'])('%s survives its address', path =>
    expect(pathOfAddress(toFileHref(path))).toBe(path),
  );

  // A name without a dot counts as a directory, unless it is a known file name such as `Makefile`.
  test.each([
    ['/proj/src/', true],
    ['/proj/src', true],
    ['/proj/a.md', false],
    ['/proj/Makefile', false],
  ])('%s is a directory: %s', (path, expected) => expect(looksLikeDirectory(path)).toBe(expected));
});

// Spaces around `vbscript:` do not hide the scheme, `data:` passes for images only, and `C:` is a
// drive, not a scheme.
test.each([
  ['javascript:alert(1)', ''],
  [' vbscript:x ', ''],
  ['data:text/html,x', ''],
  ['data:image/png;base64,xx', 'data:image/png;base64,xx'],
  ['C:\\Users\\me\\a.txt', 'C:\\Users\\me\\a.txt'],
  ['./a.md', './a.md'],
])('the address %j is taken as %j', (address, expected) => expect(safeUrlTransform(address)).toBe(expected));

// In `Part #1/b.md?x=/y` the query goes although it holds a slash, and the `#` stays because a
// separator follows it.
test.each([
  ['../img/a.png', '/docs/img/a.png'],
  ['./b.md#part', '/docs/guide/b.md'],
  ['file:///Part #1/b.md?x=/y', '/Part #1/b.md'],
  ['/etc/hosts', '/etc/hosts'],
  ['file:///proj/.github/', '/proj/.github/'],
  ['file:///a%20b.md', '/a b.md'],
  ['https://example.com', undefined],
])('%s from a directory', (address, expected) =>
  expect(createDirectoryResolver('/docs/guide/')(address, '')).toBe(expected),
);

// `index.md` names no directory to start from, so there is no resolver for it.
test('a link in a file starts from the directory of the file', () => {
  expect(createMarkdownFileResolver('/docs/Part #1/index.md')?.('../img/a.png', '')).toBe('/docs/img/a.png');
  expect(createMarkdownFileResolver('index.md')).toBeUndefined();
});

// A `..` above the root is dropped, while a relative path keeps it.
test.each([
  ['/a/../../x', '/x'],
  ['../../x', '../../x'],
  ['C:\\a\\..\\b', 'C:/b'],
])('%s without dots', (path, expected) => expect(normalizeDotSegments(path)).toBe(expected));

// `//host/a.png` takes its scheme from the page, so it counts as remote and not as an absolute
// path.
test.each([
  ['/Users/me/a.png', 'localfile:///Users/me/a.png'],
  ['C:\\me\\a.png', 'localfile:///C:/me/a.png'],
  ['//host/a.png', '//host/a.png'],
  ['https://example.com/a.png', 'https://example.com/a.png'],
  [7, undefined],
])('the image %j', (source, expected) => expect(resolveMarkdownImageSrc(source, '')).toBe(expected));

// The resolver decodes the path to `/w/C#/a.png`, so it must be encoded again, or the `#` would
// begin a fragment.
test('an image whose directory has a "#" in its name', () => {
  const resolve = createDirectoryResolver('/w');
  expect(resolveMarkdownImageSrc('file:///w/C%23/a.png', '', resolve)).toBe('localfile:///w/C%23/a.png');
});

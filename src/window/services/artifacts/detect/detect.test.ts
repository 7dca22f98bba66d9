/*
 * Checks the parsers one by one, before `collect` resolves paths or drops repeats between them.
 * The samples put several cases into one text, so the expected lists also show what is passed over
 * and how the finds are numbered.
 */
import type { CoworkMessage, CoworkMessageMetadata } from '@shared/cowork/records';
import { expect, test } from 'vitest';
import type { Artifact } from '../artifact';
import { parseFileLinksFromMessage, parseFilePathsFromText, parseMediaTokensFromText } from './fileArtifacts';
import { parseRemoteImageArtifactsFromText, parseToolResultMediaArtifacts } from './mediaArtifacts';
import { parseToolArtifact } from './writtenFile';

/**
 * Joins the fields that the parsers derive into one line. Content takes the place of the path
 * where there is no file.
 */
const brief = (artifacts: Artifact[]) =>
  artifacts.map(({ id, type, title, filePath, content }) => [id, type, title, filePath ?? content].join(' | '));

test('links to files, in order and numbered without gaps', () => {
  // The web address and the folder are skipped without using up a number, so `page` gets 0. Angle
  // brackets allow spaces in a target, and paired brackets such as `(1)` belong to it, while the
  // quoted title doesn't. An empty label is replaced by the file's name.
  const text = `See [the site](https://example.com/a.md), [page](</w/my page.html>), [](./out/a (1).csv "Table"),
    [folder](/w/out/), [v[2]](file:///w/b.md) and ![chart](/w/c.png).`;
  expect(brief(parseFileLinksFromMessage(text, 'm', 's'))).toEqual([
    'artifact-link-m-0 | html | page | /w/my page.html',
    'artifact-link-m-1 | document | a (1).csv | ./out/a (1).csv',
    'artifact-link-m-2 | markdown | v[2] | /w/b.md',
    'artifact-link-m-3 | image | chart | /w/c.png',
  ]);
});

test('paths in prose end where the prose goes on', () => {
  // The paths end at a full stop, a backtick, a quote, a Chinese comma or a line number such as
  // `:12`. The second line holds what must not count: web addresses, relative paths, a path
  // without an extension and one that starts with two slashes.
  const text = `Saved to /w/a.md. Also \`~/b.html\`, "C:\\x\\c.docx"; 已保存到/w/报告.pdf，请看 /w/d.ts:12
    but not https://example.com/e.md, src/f.md, and/or.md, /usr/bin/node or //host/g.md`;
  expect(parseFilePathsFromText(text, 'm', 's', 'p').map(({ id, filePath }) => `${id} ${filePath}`)).toEqual([
    'p-m-0 /w/a.md',
    'p-m-1 ~/b.html',
    'p-m-2 C:\\x\\c.docx',
    'p-m-3 /w/报告.pdf',
    'p-m-4 /w/d.ts',
  ]);
});

test('media tokens name one file each', () => {
  // A space doesn't end a name: `/w/1.2 final.cut b.png` runs past `.2` and `.cut` to `.png`.
  // After `/w/c.png` the comma ends it, so `d.md` isn't drawn in. An empty token and a path
  // without an extension give nothing.
  const text = `MEDIA:/w/my clip.mp4\nmedia: \`/w/a.png\` done\nMEDIA:  \nMEDIA:/w/none
    MEDIA:/w/1.2 final.cut b.png and MEDIA: /w/c.png, see d.md`;
  expect(parseMediaTokensFromText(text, 'm', 's').map(({ filePath }) => filePath)).toEqual([
    '/w/my clip.mp4',
    '/w/a.png',
    '/w/1.2 final.cut b.png',
    '/w/c.png',
  ]);
});

test('a remote picture counts once, by its name if it has one', () => {
  const text =
    'https://x.io/a.png?s=1, https://x.io/b.jpg ![ A cat ](https://x.io/a.png?s=1) https://x.io/page ![](https://x.io/c.png!w300)';
  // Markdown pictures come before bare addresses, so `b.jpg` is last though it stands second in
  // the text. The address of `a.png` occurs twice and is listed once, with the trimmed label as
  // its title. Unnamed pictures are titled by their place, counted from 1.
  expect(brief(parseRemoteImageArtifactsFromText(text, 'm', 's'))).toEqual([
    'artifact-remote-image-m-0 | image | A cat | https://x.io/a.png?s=1',
    'artifact-remote-image-m-1 | image | Generated image 2 | https://x.io/c.png!w300',
    'artifact-remote-image-m-2 | image | Generated image 3 | https://x.io/b.jpg',
  ]);
});

test('endless lines of half a mark are read to their end', () => {
  // Each piece opens a pattern that is never completed. An expression that searched on to the end
  // of the line from each of the 50,000 starts would take time that grows with the square of the
  // length.
  const text = ['[', '](', '![', '+/', 'https://', '/a.b/', 'MEDIA:'].map(piece => piece.repeat(50_000)).join('\n');
  for (const parse of [
    parseFileLinksFromMessage,
    parseFilePathsFromText,
    parseMediaTokensFromText,
    parseRemoteImageArtifactsFromText,
  ]) {
    expect(parse(text, 'm', 's')).toEqual([]);
  }
});

const message = (metadata: CoworkMessageMetadata): CoworkMessage => ({
  id: 'm',
  type: 'tool_use',
  content: '',
  timestamp: 7,
  metadata,
});

test('media that a tool made: a picture needs an address or a file, a video a file', () => {
  // The ids keep the place in this list, so the dropped video leaves the first picture with number
  // 1 and the title `generated-image-2`. A blank `filePath` gives way to `localPath`, which also
  // wins over the address.
  const assets = [
    { type: 'video', url: 'https://x.io/v.mp4' },
    { type: 'image', url: 'https://x.io/a.png' },
    { type: 'image', url: 'https://x.io/b.png', filePath: ' ', localPath: 'file:///w/b.png' },
    { type: 'audio', filePath: '/w/c.mp3' },
    'broken',
  ];
  const details = { toolResultDetails: { assets } };
  expect(brief(parseToolResultMediaArtifacts(message(details), 's'))).toEqual([
    'artifact-media-m-1 | image | generated-image-2 | https://x.io/a.png',
    'artifact-media-m-2 | image | b.png | /w/b.png',
  ]);
  // Neither a failed result nor assets that aren't a list may throw; both give an empty list.
  expect(parseToolResultMediaArtifacts(message({ ...details, isError: true }), 's')).toEqual([]);
  expect(parseToolResultMediaArtifacts(message({ toolResultDetails: { assets: 'x' } }), 's')).toEqual([]);
});

// A call without a result counts as written, and only a reported error undoes it. The text of a
// Markdown file is kept as content, while that of a picture is left empty. Unknown extensions,
// paths that aren't strings and tools that don't write give nothing.
test.each([
  ['Write_File', { file_path: '/w/a.md', content: 'text' }, {}, '/w/a.md:text'],
  ['write', { path: '/w/a.png', content: 'bytes' }, undefined, '/w/a.png:'],
  ['write', { path: '/w/a.md' }, { isError: true }, undefined],
  ['write', { path: '/w/a.unknown' }, {}, undefined],
  ['write', { path: 7, content: 'x' }, {}, undefined],
  ['read', { path: '/w/a.md' }, {}, undefined],
  [7, { path: '/w/a.md' }, {}, undefined],
])('%s with %j and the result %j has written %j', (toolName, toolInput, result, written) => {
  const artifact = parseToolArtifact(
    message({ toolName, toolInput } as CoworkMessageMetadata),
    result && message(result),
    's',
  );
  // An undefined artifact stays undefined here, to match the rows that expect no file.
  expect(artifact && `${artifact.filePath}:${artifact.content}`).toBe(written);
});

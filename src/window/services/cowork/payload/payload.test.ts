/*
 * Checks the way of a prompt in both directions: labels and mentions while typing, the payload
 * that is sent, and the split of a sent prompt back into words and files. The payload tests pass
 * in their own file reader and preview maker, so no disk or canvas is needed. Pictures are made up
 * from a byte count, which lets the size limits be tested exactly at and just above their edge.
 * The bridge is stubbed before each test, and the last one replaces that stub to act as a browser.
 */
import type { CoworkDraftAttachment } from '@window/state/cowork/records';
import { beforeEach, expect, test, vi } from 'vitest';
import { splitAttachmentLines } from './attachmentLines';
import {
  buildMediaMentionSegments,
  computeMediaLabels,
  extractMediaReferencesFromPrompt,
  resolveMediaMentionTrigger,
} from './mediaMentions';
import { prepareCoworkPromptPayload } from './promptPayload';

const file = (path: string, fields: Partial<CoworkDraftAttachment> = {}): CoworkDraftAttachment => ({
  path,
  name: path.split('/').at(-1)!,
  ...fields,
});
/**
 * Base64 takes four characters for three bytes: 3 bytes become "AAAA", and 30,000,001 bytes become
 * 40,000,002 characters. The content is no real picture, so it must not reach the default preview
 * maker.
 */
const dataUrl = (bytes: number) => `data:image/png;base64,${'A'.repeat(Math.ceil((bytes * 4) / 3))}`;
const image = (path: string, bytes: number) => file(path, { isImage: true, dataUrl: dataUrl(bytes) });

/**
 * The list mixes in what must not be counted: a PDF, and a folder whose name looks like a video.
 * "/c" has no extension and is a picture only by its flag.
 */
const labels = computeMediaLabels(
  ['/a.PNG', '/b.pdf', '/c', '/d.mp3', '/folder.mp4', '/e.mp4'].map(path =>
    file(path, { isImage: path === '/c', isDirectory: path === '/folder.mp4' }),
  ),
);

test('media are numbered within their kind', () => {
  expect(labels.map(({ label }) => label)).toEqual(['图片1', '图片2', '音频1', '视频1']);
});

// There are two pictures, so 图片3 names nothing, and 图片12 must not be taken for 图片1 with a 2 behind
// it. The last case shows that a mention needs no space around it.
test.each([
  ['@图片1 and again @图片1, @视频1', ['@图片1', '@视频1']],
  ['@图片3', []],
  ['@图片12', []],
  ['x@音频1y', ['@音频1']],
])('%j names %j', (prompt, tokens) => {
  expect(extractMediaReferencesFromPrompt(prompt, labels).map(({ token }) => token)).toEqual(tokens);
  const segments = buildMediaMentionSegments(prompt, labels);
  // Holds for the unknown mentions too: they have to survive as plain text.
  expect(segments.map(({ text }) => text).join('')).toBe(prompt);
  expect([...new Set(segments.filter(({ kind }) => kind === 'mention').map(({ text }) => text))]).toEqual(tokens);
});

// A cursor beyond the end is clamped, so 99 becomes 6. In the second case the space before the
// cursor has already ended the mention, and in the fourth the cursor stands before the "@".
test.each([
  ['see @图', 99, { atIndex: 4, cursorPos: 6, filter: '图' }],
  ['see @图 x', 7, null],
  ['@', 1, { atIndex: 0, cursorPos: 1, filter: '' }],
  ['@a', 0, null],
  ['none', 4, null],
])('typing %j with the cursor at %i', (text, cursor, trigger) => {
  expect(resolveMediaMentionTrigger(text, cursor)).toEqual(trigger);
});

beforeEach(() => vi.stubGlobal('desktopBridge', {}));

const prepare = (attachments: CoworkDraftAttachment[], options: object = {}) =>
  prepareCoworkPromptPayload({
    basePrompt: 'Look',
    attachments,
    selectedTextSnippets: [],
    modelSupportsImage: true,
    fileLabel: 'File',
    folderLabel: 'Folder',
    ...options,
  });

test('pictures go as data, everything else as a line', async () => {
  const readFileAsDataUrl = async (path: string) => {
    if (path === '/gone.png') throw new Error('no such file');
    return { success: true, dataUrl: dataUrl(3) };
  };
  // One attachment for each way: a folder, a readable picture, one whose reading fails, one held
  // in memory, and one held in memory that is no picture. The last has neither data to send nor a
  // path to name, so it appears nowhere in the result.
  const attachments = [
    file('/w', { isDirectory: true }),
    file('/a.png', { isImage: true }),
    file('/gone.png', { isImage: true }),
    { ...image('inline:1', 3), name: 'pasted.png' },
    file('inline:2'),
  ];
  expect(await prepare(attachments, { readFileAsDataUrl })).toMatchObject({
    payload: {
      finalPrompt: 'Look\n\nFolder: /w\nFile: /gone.png',
      imageAttachments: [
        { name: 'a.png', mimeType: 'image/png', base64Data: 'AAAA', sizeBytes: 3, localPath: '/a.png' },
        { name: 'pasted.png' },
      ],
    },
  });
  // The whole result is compared here, which also proves that no picture list is present when the
  // model sees no images.
  const blind = await prepare([file('/a.png', { isImage: true })], { readFileAsDataUrl, modelSupportsImage: false });
  expect(blind).toEqual({ success: true, payload: { finalPrompt: 'Look\n\nFile: /a.png' } });
  // Without words from the user, the prompt starts with the file line and not with blank lines.
  expect(await prepare([file('/a.md')], { basePrompt: '' })).toMatchObject({ payload: { finalPrompt: 'File: /a.md' } });
});

// Only lines at the very end count, and only if a blank line or nothing at all stands before them.
// Of several line breaks, just the two that separate the block are removed, so "one" keeps its
// third.
test.each([
  ['look\n\nInput file: /a b.txt\n输入文件夹: /c', 'look', ['/a b.txt', '/c folder']],
  ['Input file: /a', '', ['/a']],
  ['one\n\n\nInput folder: /a', 'one\n', ['/a folder']],
  ['Input file: /a\nwas the name', 'Input file: /a\nwas the name', []],
  ['the line is\nInput file: /a', 'the line is\nInput file: /a', []],
  ['', '', []],
])('the files of the sent prompt %j are told from its words', (prompt, text, files) => {
  const sent = splitAttachmentLines(prompt);
  expect(sent.text).toBe(text);
  expect(sent.attachments.map(({ path, isDirectory }) => (isDirectory ? `${path} folder` : path))).toEqual(files);
});

test('large pictures need a preview, and too large ones are refused', async () => {
  const createImagePreviewDataUrl = async () => 'data:image/jpeg;base64,BBBB';
  const failing = async () => {
    throw new Error('cannot decode');
  };
  const limit = 512 * 1024;
  // At exactly 512 KB the preview maker is not called, so its failure does not matter. Three bytes
  // more, and the same failure refuses the prompt.
  expect(await prepare([image('/a.png', limit)], { createImagePreviewDataUrl: failing })).toMatchObject({
    success: true,
  });
  expect(await prepare([image('/a.png', limit + 3)], { createImagePreviewDataUrl })).toMatchObject({
    payload: { imageAttachments: [{ previewMimeType: 'image/jpeg', previewBase64Data: 'BBBB' }] },
  });
  expect(await prepare([image('/a.png', limit + 3)], { createImagePreviewDataUrl: failing })).toMatchObject({
    failure: { code: 'image_preview_failed', attachmentName: 'a.png' },
  });
  expect(await prepare([image('/a.png', 30_000_001)], { createImagePreviewDataUrl })).toMatchObject({
    failure: { code: 'image_too_large', maxBytes: 30_000_000 },
  });
});

test('in a browser, pictures that do not fit into the call are named in the prompt', async () => {
  vi.stubGlobal('desktopBridge', { capabilities: {} });
  const createImagePreviewDataUrl = async () => 'data:image/jpeg;base64,BBBB';
  // As base64 the first picture has 6,666,667 characters and the others 1,066,667 each. The first
  // does not fit but takes no room, so the second still goes as data. What is left then is too
  // little for the third.
  const pictures = [image('/a.png', 5_000_000), image('/b.png', 800_000), image('/c.png', 800_000)];
  expect(await prepare(pictures, { createImagePreviewDataUrl })).toMatchObject({
    payload: { finalPrompt: 'Look\n\nFile: /a.png\nFile: /c.png', imageAttachments: [{ name: 'b.png' }] },
  });
});

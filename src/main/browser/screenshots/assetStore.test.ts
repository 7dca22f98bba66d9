/*
 * Runs the screenshot store against a real temporary folder with pictures drawn by sharp, and
 * checks the crop calculation on its own with plain numbers. The tests share one store and one
 * root, so what a test saves is still there for the next. A test that looks at the folder
 * therefore compares it with its state before, or uses draft keys of its own.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { BrowserAnnotationAssetStore } from './assetStore';
import { calculateBrowserAnnotationCrop } from './crop';

const root = fs.mkdtempSync(path.join(os.tmpdir(), 'screenshots-'));
afterAll(() => fs.rmSync(root, { recursive: true }));
const store = new BrowserAnnotationAssetStore(root);

/**
 * Draws a PNG of one colour and returns it as a data URL, the form that save expects.
 */
async function picture(width: number, height: number): Promise<string> {
  const bytes = await sharp({ create: { width, height, channels: 3, background: '#08f' } })
    .png()
    .toBuffer();
  return `data:image/png;base64,${bytes.toString('base64')}`;
}

/**
 * The draft key and the annotation id contain path characters on purpose: the key must end up
 * hashed and the id stripped. The viewport is half as large as the 2000 x 1600 pictures used
 * below, so one viewport pixel is two picture pixels.
 */
const input = {
  draftKey: 'session/../..',
  batchId: 'batch',
  annotationId: 'a/b',
  viewportWidth: 1000,
  viewportHeight: 800,
  markerViewportPoint: { x: 116, y: 116 },
};
const target = { x: 100, y: 100, width: 200, height: 50 };

// The crop is in picture pixels, the padding in viewport pixels. Around the target, x runs from
// 100 - 32 = 68 to 300 + 32 = 332; doubled, that is a start of 136 and a width of 528. At the edge
// the right side stops at the viewport's 1000, which leaves (1000 - 868) * 2 = 264.
test.each([
  ['around the target', target, false, { x: 136, y: 136, width: 528, height: 228, padding: 32 }],
  ['compact', target, true, { x: 168, y: 168, width: 464, height: 164, padding: 16 }],
  ['at the edge', { ...target, x: 900 }, false, { x: 1736, y: 136, width: 264, height: 228, padding: 32 }],
  ['outside', { ...target, x: 2000 }, false, undefined],
  ['without a size', { ...target, width: 0 }, false, undefined],
  ['without a target', undefined, false, undefined],
])('the part of the picture %s', (_name, rect, compact, crop) => {
  const [image, viewport] = [
    { width: 2000, height: 1600 },
    { width: 1000, height: 800 },
  ];
  expect(calculateBrowserAnnotationCrop(image, viewport, rect, compact)).toEqual(crop);
});

test('a screenshot is stored around its target, for its owner alone, and read back', async () => {
  const asset = await store.save({ ...input, imageDataUrl: await picture(2000, 1600), targetRect: target });
  expect(asset).toMatchObject({
    mimeType: 'image/png',
    width: 528,
    height: 228,
    isCompact: false,
    cropViewportRect: { x: 68, y: 68, width: 528, height: 228 },
    cropPaddingPx: 32,
  });
  const identity = { ...input, assetId: asset.assetId };
  const file = store.resolvePath(identity);
  // The draft folder is 64 hex digits, and 'a/b' has lost its slash.
  expect(path.relative(root, file)).toMatch(/^[\da-f]{64}\/batch\/ab\/[\da-f-]{36}\.png$/);
  expect(fs.statSync(file).mode & 0o777).toBe(0o600);
  const { dataUrl, byteSize } = await store.read(identity);
  expect(byteSize).toBe(asset.byteSize);
  expect(dataUrl).toMatch(/^data:image\/png;base64,iVBOR/);
});

// The longest edge decides the scale and the other follows: 2600 x 1300 shrinks to 1280 x 640, or
// to 768 x 384 when compact. The large target fills the viewport, so its crop is the full 3000 x
// 1000, and 1000 * 1024 / 3000 gives 341.
test.each([
  ['the whole page', 2600, 1300, undefined, false, [1280, 640]],
  ['the whole page, compact', 2600, 1300, undefined, true, [768, 384]],
  ['a large target', 3000, 1000, { x: 0, y: 0, width: 1000, height: 800 }, false, [1024, 341]],
  ['a small page', 30, 20, undefined, false, [30, 20]],
])('%s is made smaller, never larger', async (_name, width, height, targetRect, compact, size) => {
  const asset = await store.save({ ...input, imageDataUrl: await picture(width, height), targetRect, compact });
  expect([asset.width, asset.height]).toEqual(size);
  expect('cropPaddingPx' in asset).toBe(!!targetRect);
});

test('what is no picture, or has no identity, is refused', async () => {
  // Counts every file and folder below the root, so that even an empty folder left by a refused
  // save would show.
  const before = fs.readdirSync(root, { recursive: true }).length;
  // In order: no data URL, one without data, valid base64 that is not a picture, and another
  // scheme.
  for (const imageDataUrl of ['', 'data:image/png;base64,', 'data:image/png;base64,QUJD', 'file:///etc/passwd']) {
    await expect(store.save({ ...input, imageDataUrl })).rejects.toThrow('Invalid browser annotation image.');
  }
  const imageDataUrl = await picture(2, 2);
  // Only dots and slashes, so nothing is left of the id once it is stripped. An empty segment
  // would otherwise point at the parent folder.
  await expect(store.save({ ...input, imageDataUrl, batchId: '../..' })).rejects.toThrow('asset identity.');
  await expect(store.deleteBatch({ draftKey: 'x', batchId: './.' })).rejects.toThrow('asset identity.');
  expect(fs.readdirSync(root, { recursive: true })).toHaveLength(before);
});

test('a fork keeps its copies when the session and its batches are deleted', async () => {
  const imageDataUrl = await picture(4, 4);
  const save = (batchId: string) => store.save({ ...input, draftKey: 'first', batchId, imageDataUrl });
  const [one, two] = [await save('one'), await save('two')];
  const find = (draftKey: string, batchId: string, { assetId }: { assetId: string }) =>
    store.read({ ...input, draftKey, batchId, assetId });
  await store.copyDraft('first', 'fork');
  // A draft without screenshots has no folder, and copying it must succeed all the same.
  await store.copyDraft('unknown', 'other');
  await store.deleteBatch({ draftKey: 'first', batchId: 'one' });
  await expect(find('first', 'one', one)).rejects.toThrow('ENOENT');
  await find('first', 'two', two);
  await store.deleteDraft('first');
  await expect(find('first', 'two', two)).rejects.toThrow('ENOENT');
  // The copy keeps the asset ids, so only the draft key differs when looking it up.
  await find('fork', 'two', two);
  await store.delete({ ...input, draftKey: 'fork', batchId: 'two', assetId: two.assetId });
  // Deleting the same asset twice is not an error.
  await store.delete({ ...input, draftKey: 'fork', batchId: 'two', assetId: two.assetId });
  await expect(find('fork', 'two', two)).rejects.toThrow('ENOENT');
});

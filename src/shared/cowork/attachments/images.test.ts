/*
 * Pins down the size arithmetic of image attachments, the limit and its wording, and the choice of
 * preview, mostly with values right at a boundary.
 */
import { expect, test } from 'vitest';
import {
  buildCoworkImageAttachmentPreviews,
  estimateBase64DecodedBytes,
  formatCoworkImageAttachmentLimit,
  validateCoworkImageAttachmentSize,
} from './images';

// Whitespace doesn't count: `AA AA\nAA` has six characters of data, and 6 × 3 / 4 = 4.5 is rounded
// down to 4.
test.each([
  ['data:image/png;base64,AAAA', 3],
  ['AAA=', 2],
  ['AA==', 1],
  ['AA AA\nAA', 4],
  [' ', 0],
  ['data:image/png;base64,', 0],
])('%j holds %s bytes', (base64, bytes) => {
  expect(estimateBase64DecodedBytes(base64)).toBe(bytes);
});

// `AAAA` measures 3 bytes, so the declared size decides in the middle rows, and the measured one
// where NaN is declared.
test.each([
  ['', undefined, false],
  ['AAAA', 30_000_000, true],
  ['AAAA', 30_000_001, false],
  ['AAAA', Number.NaN, true],
])('%j declared as %s bytes is accepted: %s', (base64Data, sizeBytes, ok) => {
  expect(validateCoworkImageAttachmentSize({ base64Data, sizeBytes }).ok).toBe(ok);
});

test('names the limit in whole decimal megabytes', () => {
  expect([undefined, 1_500_000, 524_288].map(bytes => formatCoworkImageAttachmentLimit(bytes))).toEqual([
    '30MB',
    '1MB',
    '0MB',
  ]);
});

// The first image is exactly at the preview limit and the second one byte above it. In the third,
// the blank preview type gives way to the image's own.
test('keeps a small image, a given preview, and nothing of a large image without one', () => {
  const image = { name: 'a', mimeType: 'image/png', base64Data: 'AAAA' };
  const previews = buildCoworkImageAttachmentPreviews([
    { ...image, sizeBytes: 524_288, localPath: '' },
    { ...image, sizeBytes: 524_289 },
    {
      ...image,
      sizeBytes: 4e7,
      previewBase64Data: 'data:image/jpeg;base64,BBBB',
      previewMimeType: ' ',
      localPath: '/a',
    },
  ]);
  const common = { name: 'a', mimeType: 'image/png', originalMimeType: 'image/png', isPreview: true };
  expect(previews).toEqual([
    { ...common, base64Data: 'AAAA', originalSizeBytes: 524_288 },
    { ...common, base64Data: 'BBBB', originalSizeBytes: 4e7, localPath: '/a' },
  ]);
  expect(buildCoworkImageAttachmentPreviews([])).toBeUndefined();
});

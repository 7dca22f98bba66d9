/*
 * Chooses the ending and the path of a copied picture and declares new endings in the content
 * types. The ending comes from the bytes and goes into the path, while the caller collects the
 * endings to declare them in one go.
 */
import type JSZip from 'jszip';

export const PPTX_MEDIA_DIR = 'ppt/media/';

const PPTX_IMAGE_CONTENT_TYPES: Record<string, string> = {
  ...{ png: 'image/png', jpg: 'image/jpeg', jpeg: 'image/jpeg', gif: 'image/gif', bmp: 'image/bmp' },
  ...{ svg: 'image/svg+xml', webp: 'image/webp', tif: 'image/tiff', tiff: 'image/tiff' },
  ...{ emf: 'image/x-emf', wmf: 'image/x-wmf' },
};

const MAGIC_BYTES: [start: number[], extension: string][] = [
  [[0x89, 0x50, 0x4e, 0x47], '.png'],
  [[0xff, 0xd8, 0xff], '.jpg'],
  [[0x47, 0x49, 0x46, 0x38], '.gif'],
  [[0x42, 0x4d], '.bmp'],
];

/** What a picture is, whatever its name says. */
export function detectImageExtension(bytes: Uint8Array, fallbackExtension: string): string {
  // Past the end of a short file the byte is undefined and equals no number, so the file keeps its
  // own ending, as do formats that are not in the table.
  const known = MAGIC_BYTES.find(([start]) => start.every((byte, index) => bytes[index] === byte));
  return known?.[1] ?? (fallbackExtension.toLowerCase() || '.png');
}

export function createPptxPreviewMediaPath(zip: JSZip, index: number, extension: string): string {
  const ending = extension.startsWith('.') ? extension : `.${extension}`;
  const name = `${PPTX_MEDIA_DIR}image_crubel_${index}`;
  let path = name + ending;
  // A taken name gets "_1", then "_2" before its ending, so no entry is overwritten.
  for (let k = 1; zip.file(path); k++) path = `${name}_${k}${ending}`;
  return path;
}

/** Without a default, a reader does not know what files of a new extension are. */
export function ensureContentTypeDefaults(contentTypes: string, extensions: ReadonlySet<string>): string {
  const known = new Set(
    (contentTypes.match(/<Default\b[^>]*>/g) ?? []).map(tag => /\bExtension="([^"]*)"/.exec(tag)?.[1]?.toLowerCase()),
  );
  // ".JPG" is compared as "jpg". Endings already declared or without a known type are left out.
  const added = [...extensions]
    .map(extension => extension.replace('.', '').toLowerCase())
    .filter(extension => !known.has(extension) && PPTX_IMAGE_CONTENT_TYPES[extension])
    .map(extension => `<Default Extension="${extension}" ContentType="${PPTX_IMAGE_CONTENT_TYPES[extension]}"/>`);
  // Defaults go before the first override, or else before the closing tag. A text with neither is
  // returned unchanged.
  const place = ['<Override', '</Types>'].map(tag => contentTypes.indexOf(tag)).find(at => at >= 0);
  if (added.length === 0 || place === undefined) return contentTypes;
  return contentTypes.slice(0, place) + added.join('') + contentTypes.slice(place);
}

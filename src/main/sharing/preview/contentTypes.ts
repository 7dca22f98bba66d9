/*
 * Finds the Content-Type of a file from its extension alone, without reading the file.
 */
import path from 'node:path';

/**
 * Without a charset, a browser may guess the encoding and garble text that is not ASCII.
 */
const TEXT = '; charset=utf-8';

/** Types of the files that a page can load, by extension. */
const MIME_TYPES: Record<string, string> = {
  ...{ html: `text/html${TEXT}`, htm: `text/html${TEXT}`, css: `text/css${TEXT}`, txt: `text/plain${TEXT}` },
  ...{ md: `text/markdown${TEXT}`, json: `application/json${TEXT}`, xml: `application/xml${TEXT}` },
  ...{ map: 'application/json', pdf: 'application/pdf', zip: 'application/zip', wasm: 'application/wasm' },
  ...{ svg: 'image/svg+xml', png: 'image/png', jpg: 'image/jpeg', jpeg: 'image/jpeg', gif: 'image/gif' },
  ...{ webp: 'image/webp', avif: 'image/avif', ico: 'image/x-icon', bmp: 'image/bmp', tiff: 'image/tiff' },
  ...{ woff: 'font/woff', woff2: 'font/woff2', ttf: 'font/ttf', otf: 'font/otf' },
  ...{ eot: 'application/vnd.ms-fontobject', mp3: 'audio/mpeg', ogg: 'audio/ogg', wav: 'audio/wav' },
  ...{ mp4: 'video/mp4', webm: 'video/webm' },
  pptx: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
};
// Browsers refuse a module script that does not have a JavaScript type, so these sources all get
// one.
for (const extension of ['js', 'mjs', 'ts', 'tsx', 'jsx']) MIME_TYPES[extension] = `text/javascript${TEXT}`;

/**
 * 'Photo.PNG' becomes 'png' and gives image/png. A file without an extension gives an empty key,
 * which is not listed, and so the general binary type.
 */
export const contentTypeOf = (file: string): string =>
  MIME_TYPES[path.extname(file).slice(1).toLowerCase()] ?? 'application/octet-stream';

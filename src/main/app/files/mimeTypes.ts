/*
 * Maps a file's extension to a MIME type, and a MIME type back to an extension. Two tables drive
 * this: the narrow one limits what is labelled as displayable, while the wider one, which includes
 * the narrow one, serves general lookups and the reverse search. Extensions are lower-cased before
 * a lookup, so `.PNG` and `.png` give the same type.
 */
import path from 'node:path';

/** Types that pages can display. All other files are sent as plain bytes. */
const SHOWN_TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.bmp': 'image/bmp',
  '.svg': 'image/svg+xml',
  '.avif': 'image/avif',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mov': 'video/quicktime',
  '.m4v': 'video/x-m4v',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.ogg': 'audio/ogg',
  '.pdf': 'application/pdf',
  '.txt': 'text/plain',
  '.md': 'text/markdown',
  '.html': 'text/html',
};

/**
 * Order matters, because the reverse search takes the first match: `image/jpeg` gives `.jpg`, and
 * `text/html` gives `.html`, since the spread comes before `.htm`.
 */
const KNOWN_TYPES: Record<string, string> = {
  ...SHOWN_TYPES,
  '.htm': 'text/html',
  '.css': 'text/css',
  '.csv': 'text/csv',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.xml': 'application/xml',
  '.yaml': 'application/yaml',
  '.yml': 'application/yaml',
  '.zip': 'application/zip',
  '.ico': 'image/x-icon',
  '.tiff': 'image/tiff',
  '.tif': 'image/tiff',
  '.heic': 'image/heic',
  '.flac': 'audio/flac',
  '.m4a': 'audio/mp4',
  '.doc': 'application/msword',
  '.docx': 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  '.xls': 'application/vnd.ms-excel',
  '.xlsx': 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  '.ppt': 'application/vnd.ms-powerpoint',
  '.pptx': 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
};

const UNKNOWN_TYPE = 'application/octet-stream';

export function mimeTypeOf(file: string): string {
  return KNOWN_TYPES[path.extname(file).toLowerCase()] ?? UNKNOWN_TYPE;
}

export function getLocalFileMimeType(file: string): string {
  // `data.json` becomes plain bytes here, although mimeTypeOf knows its type.
  const type = SHOWN_TYPES[path.extname(file).toLowerCase()] ?? UNKNOWN_TYPE;
  // Names the encoding, so that a reader need not guess it: `a.md` gives `text/markdown;
  // charset=utf-8`.
  return type.startsWith('text/') ? `${type}; charset=utf-8` : type;
}

/** Returns the file name's extension, else the one for the type, else an empty text. */
export function inferAttachmentExtension(fileName: string, mimeType: unknown): string {
  const own = path.extname(fileName).toLowerCase();
  if (own || typeof mimeType !== 'string') return own;
  // Drops parameters, which the table lacks: `Text/Plain; charset=utf-8` is looked up as
  // `text/plain`.
  const wanted = mimeType.toLowerCase().split(';')[0]!.trim();
  return Object.entries(KNOWN_TYPES).find(([, type]) => type === wanted)?.[0] ?? '';
}

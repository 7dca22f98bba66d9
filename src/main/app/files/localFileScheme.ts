/*
 * Turns a local file address into a path and answers with the file's bytes, whole or as one range.
 * The path is worked out and checked first; only a readable regular file gets as far as the
 * headers and the stream.
 */
import fs from 'node:fs';
import path from 'node:path';
import { Readable } from 'node:stream';
import { parseByteRange } from '@main/ground/byteRange';
import { safeDecode } from '@shared/url';
import { getLocalFileMimeType } from './mimeTypes';

/** Serves a file to a page. Every failure returns 404, and the log contains the reason. */
export async function createLocalFileProtocolResponse(request: Request): Promise<Response> {
  try {
    const file = getLocalFileProtocolPath(request.url);
    const stat = await fs.promises.stat(file);
    if (!stat.isFile()) return notFound();
    // Checked before answering, because an error while streaming would come too late for a 404.
    await fs.promises.access(file, fs.constants.R_OK);
    return answer(file, stat.size, request.method, request.headers.get('range'));
  } catch (error) {
    console.warn('[ArtifactPreview] local file request failed:', error);
    return notFound();
  }
}

function answer(file: string, size: number, method: string, wanted: string | null): Response {
  const range = parseByteRange(wanted, size);
  const headers = new Headers({
    'Accept-Ranges': 'bytes',
    'Cache-Control': 'no-store',
    'Content-Disposition': `inline; filename*=UTF-8''${encodeURIComponent(path.basename(file))}`,
    'Content-Length': `${size}`,
    'Content-Type': getLocalFileMimeType(file),
  });
  // An absent header and one that cannot be met both give no range. Only the second is an error,
  // and it tells the size so that the client can ask again.
  if (wanted !== null && !range) {
    headers.set('Content-Length', '0');
    headers.set('Content-Range', `bytes */${size}`);
    return new Response(null, { status: 416, headers });
  }
  if (range) {
    // Both ends are inclusive, so 0-9 is 10 bytes. The read stream counts the same way and takes
    // the range unchanged.
    headers.set('Content-Length', `${range.end - range.start + 1}`);
    headers.set('Content-Range', `bytes ${range.start}-${range.end}/${size}`);
  }
  const body = method === 'HEAD' || size === 0 ? null : fs.createReadStream(file, range);
  return new Response(body && (Readable.toWeb(body) as ReadableStream), { status: range ? 206 : 200, headers });
}

function notFound() {
  return new Response('Not found', { status: 404, headers: { 'Content-Type': 'text/plain' } });
}

export function getLocalFileProtocolPath(address: string, platform = process.platform): string {
  const url = new URL(address);
  const host = safeDecode(url.host);
  const file = stripMediaMarker(safeDecode(url.pathname));
  if (platform !== 'win32') return host ? stripMediaMarker(`/${host}${file}`) : file;
  // A drive letter can end up as the host without its colon, which is put back.
  if (/^[a-z]$/i.test(host) && file.startsWith('/')) return `${host}:${file}`;
  return file.replace(/^\/(?=[a-z]:)/i, '');
}

/** Models write "MEDIA:" before the paths of files they have created. */
function stripMediaMarker(file: string) {
  return file.replace(/^(?:[\s\S]*?[/\\])??MEDIA:\s*/i, '').trim();
}

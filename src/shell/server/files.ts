/*
 * Maps request paths to files below a root directory and sends them over HTTP. `fileBelow` turns a
 * path into a file name or undefined, and `sendFile` accepts that undefined and answers it with
 * 404, just like a missing file. The caller can therefore pass the result on unchecked.
 */
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { extname, join, normalize, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
};

/** Returns undefined for paths that lead out of `root`. */
export function fileBelow(root: string, path: string): string | undefined {
  let decoded: string;
  try {
    // Decoding comes before normalising, so that an encoded `%2e%2e%2f` is resolved like a plain
    // `../`. Malformed escapes such as `%zz` throw.
    decoded = decodeURIComponent(path);
  } catch {
    return undefined;
  }
  if (decoded.includes('\0')) return undefined;
  const file = normalize(join(root, decoded));
  // With the root `/srv/app`, the path `/../app2/x` becomes `/srv/app2/x`. Only the added
  // separator keeps it from matching. `root` itself must not end in one, or nothing would match.
  return file.startsWith(normalize(root) + sep) ? file : undefined;
}

export async function sendFile(
  response: ServerResponse,
  file: string | undefined,
  headers: (own: Record<string, string>) => Record<string, string | string[]>,
): Promise<void> {
  const found = file === undefined ? undefined : await stat(file).catch(() => undefined);
  // Directories get a 404 too.
  if (!file || !found?.isFile()) {
    response.writeHead(404).end();
    return;
  }
  const own = {
    'Content-Type': TYPES[extname(file).toLowerCase()] ?? 'application/octet-stream',
    'Content-Length': String(found.size),
    // The names of built assets contain a hash of their content.
    'Cache-Control': file.includes(`${sep}assets${sep}`) ? 'public, max-age=31536000, immutable' : 'no-cache',
    'X-Content-Type-Options': 'nosniff',
  };
  response.writeHead(200, headers(own));
  // It is no error if the reader disconnects.
  await pipeline(createReadStream(file), response).catch(() => undefined);
}

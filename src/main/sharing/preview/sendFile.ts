import fs from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { parseByteRange } from '@main/ground/byteRange';
import { contentTypeOf } from './contentTypes';

/** Sent with every file. Nothing is cached, so that a reload shows the current file. */
export const PREVIEW_HEADERS = {
  'Cache-Control': 'no-cache, no-store, must-revalidate',
  'Access-Control-Allow-Origin': '*',
};

export function refuse(response: ServerResponse, status: number, text: string): void {
  response.writeHead(status).end(text);
}

/** Streams a file or a requested range of it, which is needed to seek in videos. */
export async function sendFile(
  request: IncomingMessage,
  response: ServerResponse,
  file: string,
  headers: Record<string, string>,
): Promise<void> {
  const stat = await fs.promises.stat(file).catch(() => undefined);
  if (!stat?.isFile()) return refuse(response, 404, 'Not Found');
  const wanted = request.headers.range;
  const range = parseByteRange(wanted, stat.size);
  if (wanted !== undefined && !range) {
    response.writeHead(416, { 'Content-Range': `bytes */${stat.size}` }).end();
    return;
  }
  const content = fs.createReadStream(file, range);
  content.on('error', () => {
    if (!response.headersSent) response.writeHead(500);
    response.end();
  });
  // Close the file if the client disconnects early.
  response.on('close', () => content.destroy());
  content.once('open', () => {
    response.writeHead(range ? 206 : 200, {
      ...PREVIEW_HEADERS,
      ...headers,
      'Accept-Ranges': 'bytes',
      'Content-Type': contentTypeOf(file),
      'Content-Length': range ? range.end - range.start + 1 : stat.size,
      ...(range && { 'Content-Range': `bytes ${range.start}-${range.end}/${stat.size}` }),
    });
    content.pipe(response);
  });
}

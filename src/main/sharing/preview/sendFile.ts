import fs from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { parseByteRange } from '@main/ground/byteRange';
import { contentTypeOf } from './contentTypes';

/** For every answer with content. Nothing is kept: a reload shows the file as it is by then. */
export const PREVIEW_HEADERS = {
  'Cache-Control': 'no-cache, no-store, must-revalidate',
  'Access-Control-Allow-Origin': '*',
};

export function refuse(response: ServerResponse, status: number, text: string): void {
  response.writeHead(status).end(text);
}

/** Streams a file, or the part of it that is asked for, without which no film could be moved. */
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
  // A reader who leaves early must not keep the file open.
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

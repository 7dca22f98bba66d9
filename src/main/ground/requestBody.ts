import type { IncomingMessage } from 'node:http';

/**
 * The whole body of a request to a loopback server. A body over the limit fails, but its rest is still taken in:
 * a connection that is cut while the caller writes would keep the answer from it.
 */
export function readRequestBody(request: IncomingMessage, limitBytes: number): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const chunks: Buffer[] = [];
    let size = 0;
    request.on('data', (chunk: Buffer) => {
      size += chunk.length;
      if (size <= limitBytes) {
        chunks.push(chunk);
        return;
      }
      chunks.length = 0;
      reject(new Error('Request body too large'));
    });
    request.once('end', () => resolve(Buffer.concat(chunks)));
    request.once('error', reject);
    request.once('close', () => reject(new Error('The request ended before its body was complete')));
  });
}

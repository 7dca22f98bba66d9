import type { IncomingMessage, ServerResponse } from 'node:http';

const DRAIN_LIMIT_MS = 2000;

/** The whole body as text. Fails when it is larger than allowed or breaks off. */
export function readBody(request: IncomingMessage, maxBytes: number): Promise<string> {
  return new Promise((resolve, reject) => {
    const chunks: Buffer[] = [];
    let size = 0;
    request.on('data', (chunk: Buffer) => {
      size += chunk.length;
      if (size <= maxBytes) chunks.push(chunk);
      else reject(new Error(`request body exceeds ${maxBytes} bytes`));
    });
    request.once('end', () => resolve(Buffer.concat(chunks).toString('utf8')));
    request.once('error', reject);
  });
}

/** Answers, then reads what the caller still sends: a closed connection would cost it the answer. */
export function answerJson(request: IncomingMessage, response: ServerResponse, status: number, body: unknown): void {
  response.writeHead(status, { 'Content-Type': 'application/json' });
  response.end(JSON.stringify(body));
  if (request.complete) return;
  request.resume();
  const timer = setTimeout(() => request.destroy(), DRAIN_LIMIT_MS);
  request.once('close', () => clearTimeout(timer));
}

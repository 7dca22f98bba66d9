import { Readable } from 'node:stream';
import type { ReadableStream } from 'node:stream/web';
import type { FastifyReply } from 'fastify';

export function chatCompletionsUrl(baseURL: string): string {
  const base = baseURL.replace(/\/+$/, '');
  return base.endsWith('/chat/completions') ? base : `${base}/chat/completions`;
}

/** Returns a signal that is aborted when the client disconnects. */
export function whileClientListens(reply: FastifyReply): AbortSignal {
  const gone = new AbortController();
  reply.raw.once('close', () => {
    if (!reply.raw.writableFinished) gone.abort();
  });
  return gone.signal;
}

/** Streams a response. If it breaks off, the client's connection is cut as well, so that it doesn't look complete. */
export function relay(reply: FastifyReply, answer: Response) {
  reply.code(answer.status).header('Content-Type', answer.headers.get('content-type') || 'application/json');
  return reply.send(answer.body ? Readable.fromWeb(answer.body as ReadableStream) : '');
}

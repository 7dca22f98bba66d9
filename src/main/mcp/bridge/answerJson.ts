import type { IncomingMessage, ServerResponse } from 'node:http';

const DRAIN_LIMIT_MS = 2000;

/** Answers, then reads what the caller still sends: a closed connection would cost it the answer. */
export function answerJson(request: IncomingMessage, response: ServerResponse, status: number, body: unknown): void {
  response.writeHead(status, { 'Content-Type': 'application/json' });
  response.end(JSON.stringify(body));
  if (request.complete) return;
  request.resume();
  const timer = setTimeout(() => request.destroy(), DRAIN_LIMIT_MS);
  request.once('close', () => clearTimeout(timer));
}

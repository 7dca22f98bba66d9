import { Readable } from 'node:stream';
import type { ReadableStream } from 'node:stream/web';
import type { FastifyReply } from 'fastify';

/** Demanded by the Copilot API from every editor. */
export const COPILOT_EDITOR_HEADERS = {
  'Copilot-Integration-Id': 'vscode-chat',
  'Editor-Version': 'vscode/1.96.2',
  'Editor-Plugin-Version': 'copilot-chat/0.26.7',
  'User-Agent': 'GitHubCopilotChat/0.26.7',
  'Openai-Intent': 'conversation-panel',
};

export type Fetch = (url: string, init?: RequestInit) => Promise<Response>;

export function chatCompletionsUrl(baseURL: string): string {
  const base = baseURL.replace(/\/+$/, '');
  return base.endsWith('/chat/completions') ? base : `${base}/chat/completions`;
}

/** A signal that ends the request upstream when the client has gone away. */
export function whileClientListens(reply: FastifyReply): AbortSignal {
  const gone = new AbortController();
  reply.raw.once('close', () => {
    if (!reply.raw.writableFinished) gone.abort();
  });
  return gone.signal;
}

/** Hands an answer on as it arrives. One that breaks off cuts the client's connection: a clean end would lie. */
export function relay(reply: FastifyReply, answer: Response) {
  reply.code(answer.status).header('Content-Type', answer.headers.get('content-type') || 'application/json');
  return reply.send(answer.body ? Readable.fromWeb(answer.body as ReadableStream) : '');
}

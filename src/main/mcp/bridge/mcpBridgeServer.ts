import { timingSafeEqual } from 'node:crypto';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { serializeForLog, truncateForLog } from '@main/ground/logSanitizer';
import { readRequestBody } from '@main/ground/requestBody';
import { trimmedText } from '@shared/cowork/text';
import { errorText } from '@shared/errorText';
import { recordOf } from '@shared/json';
import type { AskUserAnswer, AskUserRequest, MediaGenerationHandler, MediaGenerationToolRequest } from '../types';
import { PendingQuestions } from './pendingQuestions';

const ASK_USER_PATH = '/askuser';
const MEDIA_PATH = '/media-generation/tool';
const SECRET_HEADERS = ['x-mcp-bridge-secret', 'x-ask-user-secret', 'x-crubel-media-secret'];
const QUESTION_MAX_BYTES = 1024 * 1024;
const MEDIA_MAX_BYTES = 64 * 1024 * 1024;
const FORCED_CLOSE_MS = 2000;

type Level = 'DEBUG' | 'INFO' | 'WARN' | 'ERROR';

const METHOD = { DEBUG: 'log', INFO: 'log', WARN: 'warn', ERROR: 'error' } as const;

const log = (level: Level, message: string) => console[METHOD[level]](`[AskUser:HTTP][${level}] ${message}`);

const readJson = async (request: IncomingMessage, limitBytes: number) =>
  JSON.parse((await readRequestBody(request, limitBytes)).toString());

const mediaError = (text: string) => ({ content: [{ type: 'text', text }], isError: true });

/** A loopback server for tools of the runtime that ask the user or generate media. */
export class McpBridgeServer {
  private readonly questions = new PendingQuestions(log);
  private server: Server | null = null;
  private mediaGeneration: MediaGenerationHandler | null = null;

  constructor(private readonly secret: string) {
    log('INFO', 'McpBridgeServer created');
  }

  get port(): number | null {
    return (this.server?.address() as AddressInfo | null)?.port ?? null;
  }

  get askUserCallbackUrl(): string | null {
    return this.urlOf(ASK_USER_PATH);
  }

  get mediaCallbackUrl(): string | null {
    return this.urlOf(MEDIA_PATH);
  }

  /** Starts to listen on a free port and returns it. */
  async start(): Promise<number> {
    if (this.server) throw new Error('McpBridgeServer is already running');
    const server = createServer((request, response) => {
      this.handle(request, response).catch(error => {
        log('ERROR', `Unhandled error in handleRequest: ${errorText(error)}`);
        if (!response.headersSent) answerJson(request, response, 500, { error: 'Internal server error' });
      });
    });
    this.server = server;
    try {
      await new Promise<void>((resolve, reject) => {
        server.once('error', reject);
        server.listen(0, '127.0.0.1', resolve);
      });
    } catch (error) {
      this.server = null;
      log('ERROR', `HTTP server error: ${errorText(error)}`);
      throw error;
    }
    log('INFO', `McpBridgeServer listening on http://127.0.0.1:${this.port}`);
    return this.port!;
  }

  async stop(): Promise<void> {
    const { server } = this;
    if (!server) return;
    const timer = setTimeout(() => server.closeAllConnections(), FORCED_CLOSE_MS);
    await new Promise(resolve => server.close(resolve));
    clearTimeout(timer);
    this.server = null;
    log('INFO', 'McpBridgeServer stopped');
  }

  onAskUser(callback: (request: AskUserRequest) => void): void {
    this.questions.onAsked = callback;
  }

  onAskUserDismiss(callback: (requestId: string) => void): void {
    this.questions.onWithdrawn = callback;
  }

  onMediaGeneration(callback: MediaGenerationHandler): void {
    this.mediaGeneration = callback;
  }

  resolveAskUser(requestId: string, answer: AskUserAnswer): void {
    this.questions.resolve(requestId, answer);
  }

  /** Asks a question on behalf of the main process. */
  askUserInternal(questions: unknown[], timeoutMs?: number, options: { sessionKey?: string } = {}) {
    return this.questions.ask(questions, { sessionKey: options.sessionKey?.trim(), timeoutMs });
  }

  private urlOf(path: string): string | null {
    return this.port === null ? null : `http://127.0.0.1:${this.port}${path}`;
  }

  private async handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = request.url ?? '/';
    log('DEBUG', `HTTP ${request.method} ${url}`);
    if (request.method !== 'POST') return answerJson(request, response, 404, { error: 'Not found' });
    const given = SECRET_HEADERS.map(name => request.headers[name]).find(Boolean);
    if (!this.isSecret(given)) {
      log('WARN', `Auth rejected for ${url}: header=${given ? 'present-but-mismatch' : 'missing'}`);
      return answerJson(request, response, 401, { error: 'Unauthorized' });
    }
    if (url.startsWith(ASK_USER_PATH)) return this.handleQuestion(request, response);
    if (url.startsWith(MEDIA_PATH)) return this.handleMedia(request, response);
    answerJson(request, response, 404, { error: 'Not found' });
  }

  private isSecret(given: string | string[] | undefined): boolean {
    const [actual, expected] = [Buffer.from(String(given ?? '')), Buffer.from(this.secret)];
    return actual.length === expected.length && timingSafeEqual(actual, expected);
  }

  private async handleQuestion(request: IncomingMessage, response: ServerResponse): Promise<void> {
    try {
      const { questions, sessionKey, command } = await readJson(request, QUESTION_MAX_BYTES);
      const count = Array.isArray(questions) ? questions.length : 0;
      log('INFO', `AskUser request received, questions=${count}`);
      if (count === 0) return answerJson(request, response, 400, { error: 'Missing or empty "questions" field' });
      const gone = new AbortController();
      response.on('close', () => gone.abort());
      const answer = await this.questions.ask(questions, {
        sessionKey: trimmedText(sessionKey),
        command: trimmedText(command),
        abandoned: gone.signal,
      });
      answerJson(request, response, 200, answer);
    } catch (error) {
      log('ERROR', `AskUser request error: ${errorText(error)}`);
      answerJson(request, response, 500, { behavior: 'deny' });
    }
  }

  private async handleMedia(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const startedAt = Date.now();
    try {
      const body = (await readJson(request, MEDIA_MAX_BYTES)) as MediaGenerationToolRequest;
      log('INFO', describeMediaRequest(body));
      if (!body.tool || !body.context?.sessionKey) {
        return answerJson(request, response, 400, mediaError('Missing tool or context.sessionKey'));
      }
      if (!this.mediaGeneration) {
        log('WARN', 'Media generation callback not registered');
        return answerJson(request, response, 503, mediaError('Media generation service not available.'));
      }
      const result = await this.mediaGeneration(body);
      log(
        'INFO',
        `Media generation completed for tool="${body.tool}" in ${Date.now() - startedAt}ms isError=${result.isError ?? false} ` +
          `details=${serializeForLog(result.details ?? {})} content=${serializeForLog(result.content)}`,
      );
      answerJson(request, response, 200, result);
    } catch (error) {
      log('ERROR', `Media generation request failed after ${Date.now() - startedAt}ms: ${errorText(error)}`);
      answerJson(request, response, 500, mediaError(`Media generation error: ${errorText(error)}`));
    }
  }
}

/** Describes the request for the log, without prompts and images. */
function describeMediaRequest({ tool, args, context }: MediaGenerationToolRequest): string {
  const given = recordOf(args);
  const text = (name: string) => (typeof given[name] === 'string' ? given[name] : '');
  const count = (name: string) => (Array.isArray(given[name]) ? given[name].length : 0);
  const { aspectRatio, resolution, size, durationSeconds } = given;
  const action = text('action') || 'generate';
  const summary = serializeForLog({
    action,
    model: text('model'),
    promptLength: text('prompt').length,
    hasImage: typeof given.image === 'string',
    imageCount: count('images'),
    hasVideo: typeof given.video === 'string',
    videoCount: count('videos'),
    aspectRatio,
    resolution,
    size,
    count: given.count,
    durationSeconds,
  });
  return (
    `Media generation request received for tool="${tool}" action="${action}" toolCallId="${context?.toolCallId ?? ''}" ` +
    `sessionKey="${truncateForLog(String(context?.sessionKey ?? ''), 30)}" args=${summary}`
  );
}

const DRAIN_LIMIT_MS = 2000;

/** Sends the answer, then reads the rest of the request: closing the connection early could lose the answer. */
function answerJson(request: IncomingMessage, response: ServerResponse, status: number, body: unknown): void {
  response.writeHead(status, { 'Content-Type': 'application/json' });
  response.end(JSON.stringify(body));
  if (request.complete) return;
  request.resume();
  const timer = setTimeout(() => request.destroy(), DRAIN_LIMIT_MS);
  request.once('close', () => clearTimeout(timer));
}

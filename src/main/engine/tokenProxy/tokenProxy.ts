import { timingSafeEqual } from 'node:crypto';
import type { IncomingHttpHeaders } from 'node:http';
import type { AddressInfo } from 'node:net';
import { AuthRefreshOutcome, AuthRefreshReason } from '@shared/accounts/session';
import {
  CRUBELAI_CLIENT_CAPABILITIES_HEADER,
  CRUBELAI_CLIENT_VERSION_HEADER,
  KIMI_K3_AGENTIC_CAPABILITY,
} from '@shared/providers/runtimeProfiles';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { type QuotaError, RecentQuotaError } from './answerScan';
import { passAnswer } from './passAnswer';
import { hydrateGeminiChatCompletionsBody } from './thoughtSignatures';

const HOST = '127.0.0.1';
const JSON_HEADERS = { 'Content-Type': 'application/json' };
const BODY_LIMIT_BYTES = 512 * 1024 * 1024;

export interface TokenProxyDeps {
  fetch(url: string, init?: RequestInit): Promise<Response>;
  /** The key that the runtime presents. */
  getProxyToken(): string | null;
  getAccessToken(): string | null;
  refreshToken(reason: AuthRefreshReason): Promise<{ outcome: AuthRefreshOutcome; accessToken?: string }>;
  getServerBaseUrl(): string | null;
  getClientVersion(): string;
}

/**
 * Leads the runtime to the models of the user's account. The runtime never sees the access token, so it can go on when
 * the token is renewed.
 */
export class OpenClawTokenProxy {
  private readonly recentQuotaError = new RecentQuotaError();
  private server?: FastifyInstance;
  private port: number | null = null;

  constructor(private readonly deps: TokenProxyDeps) {}

  async start(): Promise<void> {
    const { default: fastify } = await import('fastify');
    if (this.server) return;
    const server = fastify({ bodyLimit: BODY_LIMIT_BYTES, forceCloseConnections: true });
    this.server = server;
    server.removeAllContentTypeParsers();
    server.addContentTypeParser('*', { parseAs: 'buffer' }, (_request, body, done) => done(null, body));
    server.addHook('onRequest', async ({ headers }, reply) => {
      if (!this.isAuthorized(headers)) return reply.code(401).send({ error: 'Invalid or missing proxy token' });
    });
    server.all('/*', (request, reply) => this.answer(request, reply));
    try {
      await server.listen({ host: HOST, port: 0 });
    } catch (error) {
      this.server = undefined;
      throw error;
    }
    this.port = (server.server.address() as AddressInfo).port;
    console.log(`[OpenClawTokenProxy] started on ${HOST}:${this.port}`);
  }

  async stop(): Promise<void> {
    const { server } = this;
    this.server = undefined;
    this.port = null;
    await server?.close();
  }

  getOpenClawTokenProxyPort(): number | null {
    return this.port;
  }

  consumeRecentOpenClawTokenProxyQuotaError(): QuotaError | null {
    return this.recentQuotaError.consume();
  }

  private isAuthorized(headers: IncomingHttpHeaders): boolean {
    const expected = Buffer.from(this.deps.getProxyToken() ?? '');
    const presented = [headers.authorization?.replace(/^Bearer /i, ''), headers['x-api-key']];
    return presented.some(key => {
      const bytes = Buffer.from(String(key ?? ''));
      return bytes.length > 0 && bytes.length === expected.length && timingSafeEqual(bytes, expected);
    });
  }

  private async answer(request: FastifyRequest, reply: FastifyReply) {
    try {
      const token = this.deps.getAccessToken();
      const base = this.deps.getServerBaseUrl();
      // After a sign-out in mid-turn, the runtime must not try again.
      if (!token || !base) return reply.code(401).send({ error: 'No auth tokens available' });
      const address = findModelAddress(base, request.url);
      if (!address) return reply.code(404).send({ error: 'Not found' });
      const answer = await this.forward(token, upstreamRequest(request, address, this.deps.getClientVersion()));
      if (!answer) return sendRefreshFailure(reply);
      reply.hijack();
      await passAnswer(answer, reply.raw, this.recentQuotaError);
    } catch (error) {
      console.error('[OpenClawTokenProxy] request handling error:', error);
      reply.hijack();
      if (reply.raw.headersSent) reply.raw.destroy();
      else reply.raw.writeHead(502, JSON_HEADERS).end('{"error":"Token proxy upstream error"}');
    }
  }

  /** Renews a refused token once. Returns nothing if that may work later. */
  private async forward(token: string, send: SendWith): Promise<Response | undefined> {
    const { fetch, getAccessToken, refreshToken } = this.deps;
    let answer = await send(fetch, token);
    if (answer.status !== 401) return answer;
    // Another request may have renewed it in the meantime.
    const newer = getAccessToken();
    if (newer && newer !== token) {
      answer = await send(fetch, newer);
      if (answer.status !== 401) return answer;
    }
    console.log('[OpenClawTokenProxy] received 401, attempting token refresh');
    const { outcome, accessToken } = await refreshToken(AuthRefreshReason.OpenClawProxy);
    if (accessToken) return send(fetch, accessToken);
    return outcome === AuthRefreshOutcome.TransientFailure ? undefined : answer;
  }
}

type SendWith = (fetch: TokenProxyDeps['fetch'], token: string) => Promise<Response>;

/** The key only opens the models. Returns undefined if dots in the path lead to the rest of the account. */
function findModelAddress(base: string, path: string): string | undefined {
  const models = new URL(`${base}/api/proxy/`).href;
  const { href } = new URL(`${base}/api/proxy${path}`);
  return href.startsWith(models) ? href : undefined;
}

function upstreamRequest({ method, url, headers, body }: FastifyRequest, address: string, version: string): SendWith {
  const received = Buffer.isBuffer(body) ? body : Buffer.alloc(0);
  const isChat = /\/chat\/completions(\?|$)/.test(url);
  const bytes = isChat ? hydrateGeminiChatCompletionsBody(received) : received;
  return (fetch, token) =>
    fetch(address, {
      method,
      headers: {
        Authorization: `Bearer ${token}`,
        'Content-Type': headers['content-type'] ?? 'application/json',
        [CRUBELAI_CLIENT_CAPABILITIES_HEADER]: KIMI_K3_AGENTIC_CAPABILITY,
        [CRUBELAI_CLIENT_VERSION_HEADER]: version,
        ...(headers.accept && { Accept: headers.accept }),
      },
      body: bytes.length > 0 ? new Uint8Array(bytes) : undefined,
    });
}

function sendRefreshFailure(reply: FastifyReply) {
  const error = {
    message: 'Login verification is temporarily unavailable. Please retry.',
    type: 'service_unavailable',
    code: 'auth_refresh_temporarily_unavailable',
  };
  return reply.code(503).header('Retry-After', '1').send({ error });
}

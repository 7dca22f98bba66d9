import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';
import type { AddressInfo } from 'node:net';
import { sanitizeUrlForLog } from '@main/ground/logSanitizer';
import { readRequestBody } from '@main/ground/requestBody';
import { errorText } from '@shared/errorText';
import { ProviderName } from '@shared/providers';
import fastify, { type FastifyInstance, type FastifyReply, type FastifyRequest } from 'fastify';
import { decodeRequestBody } from './bodyText';
import { type CopilotTokens, NO_COPILOT_ACCOUNT, passToCopilot } from './copilot';
import { COPILOT_EDITOR_HEADERS, chatCompletionsUrl, type Fetch, relay, whileClientListens } from './passthrough';
import { sendError } from './sendError';

const PROXY_BIND_HOST = '127.0.0.1';
const BODY_LIMIT_BYTES = 20 * 1024 * 1024;

/** The provider for requests that don't name one. */
export interface UpstreamConfig {
  baseURL: string;
  apiKey?: string;
  model: string;
  provider?: string;
}

const digest = (text: string) => createHash('sha256').update(text).digest();

/**
 * A loopback server between the program's or the runtime's requests and the provider. It adds the provider's key, so
 * clients only need the proxy's token.
 */
export class CoworkOpenAICompatProxy {
  private server?: FastifyInstance;
  private port: number | null = null;
  private proxyAuthToken: string | null = null;
  private upstreamConfig?: UpstreamConfig;
  private lastProxyError: string | null = null;

  constructor(
    private readonly fetch: Fetch,
    private readonly copilot: CopilotTokens = NO_COPILOT_ACCOUNT,
  ) {}

  async startCoworkOpenAICompatProxy() {
    if (this.server) return;
    this.proxyAuthToken = randomBytes(24).toString('hex');
    const server = this.build();
    try {
      await server.listen({ host: PROXY_BIND_HOST, port: 0 });
    } catch (error) {
      this.lastProxyError = errorText(error, 'Internal proxy error');
      throw error;
    }
    this.server = server;
    this.port = (server.server.address() as AddressInfo).port;
    this.lastProxyError = null;
    console.info('[CoworkProxy] Proxy server started on port', this.port);
  }

  async stopCoworkOpenAICompatProxy() {
    const { server } = this;
    this.server = undefined;
    this.port = null;
    this.proxyAuthToken = null;
    await server?.close();
  }

  configureCoworkOpenAICompatProxy(upstream: UpstreamConfig) {
    this.upstreamConfig = upstream;
  }

  getCoworkOpenAICompatProxyBaseURL(): string | null {
    return this.port === null ? null : `http://${PROXY_BIND_HOST}:${this.port}`;
  }

  getCoworkOpenAICompatProxyToken(): string | null {
    return this.proxyAuthToken;
  }

  getCoworkOpenAICompatProxyStatus() {
    return {
      running: this.server !== undefined,
      baseURL: this.getCoworkOpenAICompatProxyBaseURL(),
      hasUpstream: this.upstreamConfig !== undefined,
      upstreamBaseURL: this.upstreamConfig?.baseURL || null,
      upstreamModel: this.upstreamConfig?.model || null,
      lastError: this.lastProxyError,
    };
  }

  private build(): FastifyInstance {
    const server = fastify({ exposeHeadRoutes: false, forceCloseConnections: true });
    // The routes read the bodies themselves, after checking the token.
    server.removeAllContentTypeParsers();
    server.addContentTypeParser('*', (_request, _payload, done) => done(null));

    server.addHook('onRequest', async (request, reply) => {
      if (!isAllowedProxyHost(request.headers.host)) {
        console.warn('[CoworkProxy] Rejected request with disallowed Host header:', request.headers.host);
        return reply.code(403).type('text/plain').send('Forbidden');
      }
      if (request.method === 'GET' && pathOf(request) === '/healthz') return;
      if (!this.isAuthorized(request.headers.authorization)) {
        return sendError(reply, 401, 'authentication_error', 'Unauthorized: invalid or missing proxy token');
      }
      console.info('[CoworkProxy]', request.method, pathOf(request));
    });
    server.setNotFoundHandler((_request, reply) => sendError(reply, 404, 'not_found_error', 'Not found'));
    server.setErrorHandler((error, _request, reply) => {
      this.lastProxyError = errorText(error, 'Internal proxy error');
      return sendError(reply, 500, 'api_error', this.lastProxyError);
    });

    server.get('/healthz', async () => ({ ok: true, status: 'live' }));
    server.post('/api/event_logging/batch', async () => ({ ok: true }));
    for (const prefix of ['', '/v1']) {
      server.post(`${prefix}/copilot/chat/completions`, (request, reply) =>
        this.withBody(request, reply, body => passToCopilot(body, reply, this.copilot, this.fetch)),
      );
      server.post(`${prefix}/chat/completions`, (request, reply) => {
        const upstream = this.upstreamConfig;
        if (!upstream) return sendError(reply, 503, 'service_unavailable', 'Proxy not configured');
        return this.withBody(request, reply, body => this.passToProvider(body, reply, upstream));
      });
    }
    return server;
  }

  private async withBody(request: FastifyRequest, reply: FastifyReply, answer: (body: string) => Promise<unknown>) {
    let body: string;
    try {
      body = decodeRequestBody(await readRequestBody(request.raw, BODY_LIMIT_BYTES));
    } catch (error) {
      reply.header('Connection', 'close');
      return sendError(reply, 400, 'invalid_request_error', errorText(error, 'Invalid request body'));
    }
    return answer(body);
  }

  private async passToProvider(body: string, reply: FastifyReply, upstream: UpstreamConfig) {
    const url = chatCompletionsUrl(upstream.baseURL);
    const headers = {
      'Content-Type': 'application/json',
      ...(upstream.apiKey && { Authorization: `Bearer ${upstream.apiKey}` }),
      ...(upstream.provider === ProviderName.Copilot && COPILOT_EDITOR_HEADERS),
    };
    console.info(`[CoworkProxy] OpenAI passthrough → ${sanitizeUrlForLog(url)} (provider: ${upstream.provider})`);
    try {
      return relay(reply, await this.fetch(url, { method: 'POST', headers, body, signal: whileClientListens(reply) }));
    } catch (error) {
      console.error('[CoworkProxy] OpenAI passthrough error:', error);
      return sendError(reply, 502, 'api_error', errorText(error, 'Upstream error'));
    }
  }

  private isAuthorized(authorization: string | undefined): boolean {
    if (!this.proxyAuthToken || !authorization?.startsWith('Bearer ')) return false;
    return timingSafeEqual(digest(authorization.slice('Bearer '.length).trim()), digest(this.proxyAuthToken));
  }
}

const pathOf = (request: FastifyRequest) => request.url.split('?', 1)[0]!;

/** Refuses other host names: a web page could use a domain that resolves to this computer. */
const ALLOWED_PROXY_HOSTS: ReadonlySet<string> = new Set(['127.0.0.1', 'localhost', '[::1]']);

function isAllowedProxyHost(host: string | undefined): boolean {
  if (!host) return true;
  const end = host.startsWith('[') ? host.indexOf(']') + 1 : host.lastIndexOf(':');
  return ALLOWED_PROXY_HOSTS.has(end > 0 ? host.slice(0, end) : host);
}

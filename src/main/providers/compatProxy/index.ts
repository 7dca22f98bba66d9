import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';
import type { AddressInfo } from 'node:net';
import { AccountRefusedError, type CopilotTokens } from '@main/accounts/types';
import type { Fetch } from '@main/ground/fetchSecurely';
import { readRequestBody } from '@main/ground/requestBody';
import { errorText } from '@shared/errorText';
import { parseJson } from '@shared/json';
import { ProviderName } from '@shared/providers';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { decodeRequestBody } from './bodyText';
import { getCopilotAccess, passToCopilot, refuseCopilot } from './copilot';
import { answerMessages } from './messagesRoute';
import { passToProvider } from './providerPassthrough';
import { sendError } from './sendError';
import { ToolCallExtras } from './ToolCallExtras';
import { estimateAnthropicCountTokensRequestInputTokens } from './tokenCount';
import type { KeyRefresher, ProxyState, UpstreamConfig } from './upstream';

const PROXY_BIND_HOST = '127.0.0.1';
const BODY_LIMIT_BYTES = 20 * 1024 * 1024;

const digest = (text: string) => createHash('sha256').update(text).digest();

/**
 * A loopback server between the program's or the runtime's requests and the provider. It adds the provider's key, so
 * clients only need the proxy's token.
 */
export class CoworkOpenAICompatProxy {
  private server?: FastifyInstance;
  private port: number | null = null;
  private proxyAuthToken: string | null = null;
  private readonly state: ProxyState;

  constructor(
    fetch: Fetch,
    private readonly copilot: CopilotTokens,
  ) {
    this.state = {
      fetch,
      extras: new ToolCallExtras(),
      tokenRefreshers: new Map(),
      lastProxyError: null,
      currentCoworkSessionId: null,
    };
  }

  async startCoworkOpenAICompatProxy() {
    const { default: fastify } = await import('fastify');
    if (this.server) return;
    this.proxyAuthToken = randomBytes(24).toString('hex');
    const server = this.build(fastify({ exposeHeadRoutes: false, forceCloseConnections: true }));
    try {
      await server.listen({ host: PROXY_BIND_HOST, port: 0 });
    } catch (error) {
      this.state.lastProxyError = errorText(error, 'Internal proxy error');
      throw error;
    }
    this.server = server;
    this.port = (server.server.address() as AddressInfo).port;
    this.state.lastProxyError = null;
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
    // A copy, because a renewed key is written into it.
    this.state.upstreamConfig = { ...upstream };
  }

  /** Names the session whose turn is running, or null. */
  setCoworkProxySessionId(sessionId: string | null) {
    this.state.currentCoworkSessionId = sessionId;
  }

  /** Renews a provider's key when it has expired. */
  registerTokenRefresher(provider: string, refresher: KeyRefresher) {
    this.state.tokenRefreshers.set(provider, refresher);
  }

  getCoworkOpenAICompatProxyBaseURL(): string | null {
    return this.port === null ? null : `http://${PROXY_BIND_HOST}:${this.port}`;
  }

  getCoworkOpenAICompatProxyToken(): string | null {
    return this.proxyAuthToken;
  }

  getCoworkOpenAICompatProxyStatus() {
    const { upstreamConfig, lastProxyError } = this.state;
    return {
      running: this.server !== undefined,
      baseURL: this.getCoworkOpenAICompatProxyBaseURL(),
      hasUpstream: upstreamConfig !== undefined,
      upstreamBaseURL: upstreamConfig?.baseURL || null,
      upstreamModel: upstreamConfig?.model || null,
      lastError: lastProxyError,
    };
  }

  private build(server: FastifyInstance): FastifyInstance {
    // The routes read the bodies themselves, after checking the token.
    server.removeAllContentTypeParsers();
    server.addContentTypeParser('*', (_request, _payload, done) => done(null));

    server.addHook('onRequest', async (request, reply) => {
      if (!isAllowedProxyHost(request.headers.host)) {
        console.warn('[CoworkProxy] Rejected request with disallowed Host header:', request.headers.host);
        return reply.code(403).type('text/plain').send('Forbidden');
      }
      if (request.method === 'GET' && pathOf(request) === '/healthz') return;
      if (!this.isAuthorized(request.headers)) {
        return sendError(reply, 401, 'authentication_error', 'Unauthorized: invalid or missing proxy token');
      }
      console.info('[CoworkProxy]', request.method, pathOf(request));
    });
    server.setNotFoundHandler((_request, reply) => sendError(reply, 404, 'not_found_error', 'Not found'));
    server.setErrorHandler((error, _request, reply) => {
      if (error instanceof AccountRefusedError) return refuseCopilot(reply, error);
      const message = errorText(error, 'Internal proxy error');
      this.state.lastProxyError = message;
      return sendError(reply, 500, 'api_error', message);
    });

    server.get('/healthz', async () => ({ ok: true, status: 'live' }));
    server.post('/api/event_logging/batch', async () => ({ ok: true }));
    for (const prefix of ['', '/v1']) {
      server.post(`${prefix}/copilot/chat/completions`, (request, reply) =>
        this.withBody(request, reply, body => passToCopilot(body, reply, this.copilot, this.state.fetch)),
      );
      server.post(`${prefix}/chat/completions`, (request, reply) => {
        if (!this.state.upstreamConfig) return sendError(reply, 503, 'service_unavailable', 'Proxy not configured');
        return this.withBody(request, reply, async body =>
          passToProvider(body, reply, this.state, await this.findUpstream()),
        );
      });
    }
    server.post('/v1/messages/count_tokens', (request, reply) =>
      this.withJson(request, reply, async body => ({
        input_tokens: estimateAnthropicCountTokensRequestInputTokens(body),
      })),
    );
    server.post('/v1/messages', (request, reply) => {
      if (!this.state.upstreamConfig) {
        return sendError(reply, 503, 'service_unavailable', 'OpenAI compatibility proxy is not configured');
      }
      return this.withJson(request, reply, async body =>
        answerMessages(body, reply, this.state, await this.findUpstream()),
      );
    });
    return server;
  }

  /** Copilot's address and key come with its short-lived token, all others from the settings. */
  private async findUpstream(): Promise<UpstreamConfig> {
    const upstream = this.state.upstreamConfig!;
    if (upstream.provider !== ProviderName.Copilot) return upstream;
    const { baseUrl, copilotToken } = await getCopilotAccess(this.copilot);
    return { ...upstream, baseURL: baseUrl, apiKey: copilotToken };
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

  private withJson(request: FastifyRequest, reply: FastifyReply, answer: (body: unknown) => Promise<unknown>) {
    return this.withBody(request, reply, async text => {
      const body = parseJson(text);
      if (body === undefined) {
        return sendError(reply, 400, 'invalid_request_error', 'Request body must be valid JSON');
      }
      return answer(body);
    });
  }

  /** Clients of both formats send the token where they would send the provider's key. */
  private isAuthorized({ authorization, 'x-api-key': apiKey }: FastifyRequest['headers']): boolean {
    if (!this.proxyAuthToken) return false;
    const expected = digest(this.proxyAuthToken);
    const bearer = authorization?.startsWith('Bearer ') ? authorization.slice('Bearer '.length) : undefined;
    return [bearer, apiKey].some(key => typeof key === 'string' && timingSafeEqual(digest(key.trim()), expected));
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

/*
 * Runs a short-lived HTTP server on the loopback address that catches the browser's redirect at
 * the end of a sign-in. Starting it yields a handle with a `redirectUri` and a `state`; a
 * returning request must carry a code and that same state before the code reaches `onCode`. A
 * callback, a timeout, a server error and `dispose` all end the server through one `close`, which
 * also makes the class forget the handle, so the next sign-in gets a new server. The helpers at
 * the end add parameters to the addresses used around this exchange.
 */
import { randomBytes } from 'node:crypto';
import type { AddressInfo } from 'node:net';
import { trimmedText } from '@shared/cowork/text';
import type { FastifyReply } from 'fastify';
import { callbackPage, resolveSafeReturnTo } from './callbackPage';

const AUTH_CALLBACK_PATH = '/auth/callback';
const AUTH_LOCAL_CALLBACK_HOST = '127.0.0.1';
const AUTH_LOCAL_CALLBACK_TIMEOUT_MS = 5 * 60_000;

export interface AuthLocalCallbackHandle {
  redirectUri: string;
  /** Proves that a callback belongs to a sign-in that this program began. */
  state: string;
  refreshTimeout(timeoutMs: number): void;
  close(): Promise<void>;
}

type OnCode = (code: string) => void;

/** Receives the code of a sign-in from the user's browser. There is one server at most, which ends with the callback. */
export class AuthLocalCallback {
  /**
   * Holds the promise, not the handle, so a second call during startup joins the first instead of
   * opening another port.
   */
  private current?: Promise<AuthLocalCallbackHandle>;

  /** During a sign-in, returns the same server again: the browser's earlier tabs still point to it. */
  async startAuthLocalCallback(
    onCode: OnCode,
    timeoutMs = AUTH_LOCAL_CALLBACK_TIMEOUT_MS,
  ): Promise<AuthLocalCallbackHandle> {
    if (this.current) {
      const handle = await this.current;
      handle.refreshTimeout(timeoutMs);
      console.log(`[AuthLocalCallback] reusing active local callback server at ${handle.redirectUri}`);
      return handle;
    }
    const forget = () => {
      this.current = undefined;
    };
    this.current = listen(onCode, timeoutMs, forget);
    // A failed start must not stay remembered, or later sign-ins would get the same rejection. The
    // caller still sees the failure through the returned promise.
    this.current.catch(forget);
    return this.current;
  }

  async dispose() {
    const handle = await this.current?.catch(() => undefined);
    await handle?.close();
  }
}

async function listen(onCode: OnCode, timeoutMs: number, onClose: () => void): Promise<AuthLocalCallbackHandle> {
  // 24 bytes are 192 bits, which makes 32 base64url characters that need no escaping in a query.
  const state = randomBytes(24).toString('base64url');
  const { default: fastify } = await import('fastify');
  const server = fastify({ exposeHeadRoutes: false });
  server.addHook('onRequest', async ({ method }, reply) => {
    if (method !== 'GET') return fail(reply, 405, '登录回调请求方法不支持，请返回 Kelvra Vorlo Code 后重试。');
  });
  server.setNotFoundHandler((_request, reply) => reply.code(404).type('text/plain; charset=utf-8').send('Not found'));
  server.get<{ Querystring: Record<string, unknown> }>(AUTH_CALLBACK_PATH, ({ query }, reply) => {
    // Ends the server after this response.
    void close();
    const code = trimmedText(query.code);
    if (!code) {
      console.warn('[AuthLocalCallback] callback was rejected because the auth code was missing');
      return fail(reply, 400, '登录回调缺少授权码，请返回 Kelvra Vorlo Code 后重试。');
    }
    if (trimmedText(query.state) !== state) {
      console.warn('[AuthLocalCallback] callback was rejected because the state did not match');
      return fail(reply, 400, '登录状态校验失败，请返回 Kelvra Vorlo Code 后重试。');
    }
    console.log('[AuthLocalCallback] received login callback, delivering auth code');
    try {
      // Runs before the success page is built, so that a throw can still become the failure page.
      onCode(code);
    } catch (error) {
      console.error('[AuthLocalCallback] failed to deliver auth code:', error);
      return fail(reply, 500, '登录回调处理失败，请返回 Kelvra Vorlo Code 后重试。');
    }
    const returnTo = resolveSafeReturnTo(trimmedText(query.return_to));
    return show(reply, callbackPage(true, '登录已完成，正在返回 Kelvra Vorlo Code 登录页。', returnTo));
  });
  // Port 0 lets the system pick a free port, so the redirect address is known only after
  // listening.
  await server.listen({ host: AUTH_LOCAL_CALLBACK_HOST, port: 0 });

  const { port } = server.server.address() as AddressInfo;
  const redirectUri = `http://${AUTH_LOCAL_CALLBACK_HOST}:${port}${AUTH_CALLBACK_PATH}`;
  console.log(`[AuthLocalCallback] started local callback server on ${AUTH_LOCAL_CALLBACK_HOST}:${port}`);
  let closing: Promise<void> | undefined;
  let timer: NodeJS.Timeout | undefined;

  const close = () => {
    // Later calls share the first closing. `onClose` runs before the wait, so a sign-in that
    // starts meanwhile does not get the dying server.
    closing ??= (async () => {
      onClose();
      clearTimeout(timer);
      await server.close();
      console.debug(`[AuthLocalCallback] closed local callback server at ${redirectUri}`);
    })();
    return closing;
  };
  const refreshTimeout = (limitMs: number) => {
    if (closing) return;
    // The limit counts from now: with five minutes, a reuse after four keeps the server until
    // minute nine.
    clearTimeout(timer);
    timer = setTimeout(() => {
      console.warn(`[AuthLocalCallback] login callback timed out at ${redirectUri}`);
      void close();
    }, limitMs);
  };
  server.server.on('error', error => {
    console.error(`[AuthLocalCallback] local callback server failed at ${redirectUri}:`, error);
    void close();
  });
  refreshTimeout(timeoutMs);
  return { redirectUri, state, refreshTimeout, close };
}

const fail = (reply: FastifyReply, status: number, message: string) =>
  show(reply.code(status), callbackPage(false, message));

function show(reply: FastifyReply, page: string) {
  // Without `Connection: close`, a kept-alive browser connection could delay the closing of the
  // server.
  return reply
    .type('text/html; charset=utf-8')
    .headers({ 'Cache-Control': 'no-store', Connection: 'close' })
    .send(page);
}

/** Adds parameters to a login page's address. If the page is a route in the fragment, they belong there. */
export function appendLoginParams(address: string, params: Record<string, string>): string {
  const url = new URL(address);
  if (!url.hash) {
    for (const [name, value] of Object.entries(params)) url.searchParams.set(name, value);
    return url.href;
  }
  // Only the first question mark separates route and query: `#/login?next=/a?b` gives `/login` and
  // `next=/a?b`.
  const [route = '', ...rest] = url.hash.slice(1).split('?');
  const query = new URLSearchParams(rest.join('?'));
  for (const [name, value] of Object.entries(params)) query.set(name, value);
  url.hash = query.size ? `${route}?${query}` : route;
  return url.href;
}

export function appendCallbackReturnTo(redirectUri: string, returnTo: string): string {
  const url = new URL(redirectUri);
  // Escapes the address, so its own query stays inside this one value until the callback route
  // reads it.
  url.searchParams.set('return_to', returnTo);
  return url.href;
}

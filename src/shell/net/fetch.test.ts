/*
 * Runs the fetch against real HTTP servers on this machine, so that sockets, headers and redirects
 * behave as in use. The servers note what reaches them, and the tests compare these notes with the
 * answers. Started servers collect in a shared list, which is emptied after each test together
 * with the stubbed environment. Proxy variables must be stubbed before a `Proxies` is created,
 * because it reads them in its constructor.
 */
import { createServer, type IncomingMessage, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { gunzipSync, gzipSync } from 'node:zlib';
import { startSocksProxy } from '@support/socksProxy';
import { afterEach, expect, test, vi } from 'vitest';
import { createFetch } from './fetch';
import { Proxies } from './proxies';

const servers: Server[] = [];
afterEach(() => {
  vi.unstubAllEnvs();
  // `splice(0)` empties the list while handing out its servers, so the next test starts with none.
  // `close` alone lets active connections go on, such as the answer that never ends in the abort
  // test.
  for (const server of servers.splice(0)) {
    server.close();
    server.closeAllConnections();
  }
});

/**
 * Port 0 lets the system pick a free port, so servers never collide. The returned address has no
 * slash at the end, which is why a test expects `${target}/` as the final URL.
 */
async function serve(answer: RequestListener): Promise<string> {
  const server = createServer(answer);
  servers.push(server);
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

async function read(request: IncomingMessage): Promise<string> {
  let text = '';
  for await (const chunk of request) text += chunk;
  return text;
}

test('bodies and headers travel as they are', async () => {
  const url = await serve(async (request, response) => {
    response.setHeader('Set-Cookie', ['a=1', 'b=2']).setHeader('Content-Encoding', 'gzip');
    // The answer is packed although the request asked for `identity`, to show that the body
    // arrives untouched: the test has to unpack it itself.
    response.writeHead(201).end(gzipSync(JSON.stringify([request.method, request.headers, await read(request)])));
  });
  const answer = await createFetch(new Proxies(''))(url, {
    method: 'POST',
    body: '{"ä":1}',
    headers: { 'X-Own': 'yes' },
  });
  expect(answer.status).toBe(201);
  expect(answer.headers.getSetCookie()).toEqual(['a=1', 'b=2']);
  const [method, headers, body] = JSON.parse(String(gunzipSync(Buffer.from(await answer.arrayBuffer()))));
  expect([method, body]).toEqual(['POST', '{"ä":1}']);
  // The body has 7 characters, but "ä" takes two bytes in UTF-8, so the length is 8.
  expect(headers).toMatchObject({ 'x-own': 'yes', 'accept-encoding': 'identity', 'content-length': '8' });
});

test('a redirect takes no secrets to another site', async () => {
  const seen: [string?, string?, string?][] = [];
  const note = (request: IncomingMessage) =>
    seen.push([request.method, request.headers.authorization, request.headers['content-type']]);
  const target = await serve((request, response) => {
    note(request);
    response.end('there');
  });
  // The POST to `/` gets a 302 to `/next` and becomes a GET without a content type, still with its
  // credentials. The 307 then leads to the second server, whose other port makes it another
  // origin, so the credentials are dropped.
  const url = await serve((request, response) => {
    note(request);
    response.writeHead(request.url === '/' ? 302 : 307, { Location: request.url === '/' ? '/next' : target }).end();
  });
  const fetch = createFetch(new Proxies(''));
  const answer = await fetch(url, { method: 'POST', body: 'x', headers: { Authorization: 'secret' } });
  expect([await answer.text(), answer.redirected, answer.url]).toEqual(['there', true, `${target}/`]);
  expect(seen).toEqual([
    ['POST', 'secret', 'text/plain;charset=UTF-8'],
    ['GET', 'secret', undefined],
    ['GET', undefined, undefined],
  ]);
  expect((await fetch(url, { redirect: 'manual' })).status).toBe(302);
  await expect(fetch(url, { redirect: 'error' })).rejects.toThrow('not wanted');
});

test('an abort ends the request, also while the body comes', async () => {
  // The answer is begun but not ended, so the second read is still waiting when the abort comes.
  const url = await serve((_request, response) => void response.write('begun'));
  const control = new AbortController();
  const answer = await createFetch(new Proxies(''))(url, { signal: control.signal });
  const reader = answer.body!.getReader();
  expect(String(Buffer.from((await reader.read()).value!))).toBe('begun');
  // The flag gives `gc` only to contexts created after it, hence the new one. Collecting here
  // would expose a fetch that listens to the signal of its own short-lived `Request`.
  setFlagsFromString('--expose-gc');
  runInNewContext('gc')(); // in the minutes that an answer may take it happens by itself
  control.abort();
  await expect(reader.read()).rejects.toThrow();
  await expect(
    createFetch(new Proxies(''))(url, { signal: AbortSignal.abort(new Error('stopped')) }),
  ).rejects.toThrow();
});

test('a connection that the server closes while it is idle costs no request', async () => {
  const known = new Set<unknown>();
  let closed = 0;
  const url = await serve(async (request, response) => {
    // A socket is good for one request; the second one on it is cut off. The POST reuses the
    // socket of the GET, fails there and is sent again on a new one, so `closed` ends at 1.
    if (known.has(request.socket)) {
      closed++;
      return void request.socket.destroy();
    }
    known.add(request.socket);
    response.end(`${request.method} ${await read(request)}`);
  });
  const fetch = createFetch(new Proxies(''));
  expect(await (await fetch(url)).text()).toBe('GET ');
  expect(await (await fetch(url, { method: 'POST', body: 'x' })).text()).toBe('POST x');
  expect(closed).toBe(1);
});

test('the proxy is used for others than this machine, and not in direct mode', async () => {
  const asked: string[] = [];
  const proxy = await serve((request, response) => {
    asked.push(request.url!);
    response.end('by proxy');
  });
  // HTTPS through a proxy begins with CONNECT, which Node reports as an event of its own and not
  // to the request listener. The last server in the list is the proxy just started. Its 502 makes
  // the fetch fail, but only the noted address counts.
  servers.at(-1)!.on('connect', (request, socket) => {
    asked.push(request.url!);
    socket.end('HTTP/1.1 502 Bad Gateway\r\n\r\n');
  });
  vi.stubEnv('http_proxy', proxy);
  vi.stubEnv('https_proxy', proxy);
  const proxies = new Proxies('');
  // Removing the variables already here shows that the proxies keep what they read when they were
  // created.
  vi.unstubAllEnvs();
  const fetch = createFetch(proxies);
  const own = await serve((_request, response) => response.end('direct'));

  expect(await (await fetch('http://site.invalid/a')).text()).toBe('by proxy');
  expect(await (await fetch(own)).text()).toBe('direct');
  await fetch('https://site.invalid/b').catch(() => undefined);
  expect(asked).toEqual(['http://site.invalid/a', 'site.invalid:443']);
  expect(await proxies.describe('https://site.invalid/')).toBe(`PROXY ${new URL(proxy).host}`);
  // The same fetch now looks up the host itself, and names under `.invalid` never resolve.
  proxies.mode = 'direct';
  await expect(fetch('http://site.invalid/a')).rejects.toThrow('fetch failed');
});

test('a SOCKS proxy looks up the names', async () => {
  const url = await serve((_request, response) => void response.end('there'));
  const proxy = await startSocksProxy(Number(new URL(url).port));
  vi.stubEnv('all_proxy', proxy.url);
  const answer = await createFetch(new Proxies(''))('http://only.known.there.invalid/');
  expect(await answer.text()).toBe('there');
  // This server is not in the shared list, so the test closes it itself.
  proxy.server.close();
  // The proxy was asked for a name and not for an IP address, so nothing was looked up on this
  // side.
  expect(proxy.asked).toEqual(['only.known.there.invalid']);
});

test('a redirect may name its target in plain UTF-8', async () => {
  const url = await serve((request, response) => {
    // "中" is the bytes E4 B8 AD. As Latin-1 text they become three characters, which Node writes
    // to the header as just these bytes.
    if (request.url === '/') response.writeHead(302, { Location: Buffer.from('/中').toString('latin1') }).end();
    else response.end(request.url);
  });
  expect(await (await createFetch(new Proxies(''))(url)).text()).toBe('/%E4%B8%AD');
});

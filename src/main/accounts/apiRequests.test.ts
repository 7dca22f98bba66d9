/*
 * Tests the bridge's request handlers against a real local HTTP server, and against a mocked fetch
 * where the address is a foreign one. `register` connects the handlers to a test bridge, `ask` and
 * `stream` call them as a window would, and `events` collects what is sent back. A test sets
 * `respond` to decide how the server answers. The cases cover body parsing, keys in the log, the
 * Copilot retry and how streams end.
 */
import { once } from 'node:events';
import { createServer, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { ApiRequestOptions } from '@shared/accounts/bridge';
import { createTestBridge } from '@support/mainBridge';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isCopilotUrl, registerApiRequests } from './apiRequests';

const COPILOT = 'https://api.githubcopilot.com/models';

let server: Server;
let url: string;
let respond: (response: ServerResponse) => void;
const { bridge, ask: call, sent: events } = createTestBridge();
const fetchAnswer = vi.fn();

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Reads `respond` with each request, so a test can change the answer while the server runs.
  server = createServer((_request, response) => respond(response));
  // Port 0 lets the system choose a free one, which is why `url` is built only after "listening".
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  // Emptied in place, because the test bridge keeps writing to this same array.
  events.length = 0;
});
afterEach(() => {
  // Some tests leave a response open, and `close` alone would wait for it.
  server.closeAllConnections();
  server.close();
  fetchAnswer.mockReset();
});

function register(options: Partial<Parameters<typeof registerApiRequests>[0]> = {}) {
  registerApiRequests({
    bridge,
    fetch,
    // Any credential reference is refused here; without one the headers pass unchanged.
    injectProviderCredential({ headers, credentialRef }) {
      if (credentialRef) throw new Error('refused');
      return headers;
    },
    refreshCopilotToken: async () => 'fresh',
    ...options,
  });
}
const ask = (request: Partial<ApiRequestOptions> = {}) =>
  call('api:fetch', { url, method: 'GET', headers: {}, ...request });
const stream = (requestId: string) => call('api:stream', { requestId, url, method: 'POST', headers: {}, body: '{}' });

// Only a JSON type is parsed. "application/problem+json" does not contain "application/json", so
// its body stays a string. HTML under a JSON type fails in parsing and becomes status 0, although
// the server said 200.
test.each([
  ['application/json; charset=utf-8', 200, '{"a":1}', { ok: true, status: 200, data: { a: 1 } }],
  ['application/problem+json', 400, '{"a":1}', { ok: false, status: 400, data: '{"a":1}' }],
  ['text/event-stream', 200, 'data: 1\n\ndata: 2\n\n', { ok: true, data: 'data: 1\n\ndata: 2\n\n' }],
  ['application/json', 200, '<html>', { ok: false, status: 0, data: null, error: expect.stringContaining('JSON') }],
])('a body of %s with status %i is %s', async (type, status, body, answer) => {
  register();
  respond = response => response.writeHead(status, { 'content-type': type }).end(body);
  expect(await ask()).toMatchObject(answer);
});

// Padded to 402 characters, the second text has the nine characters of the key at its very end, so
// a log that cuts slightly earlier would split the key.
test.each([
  ['whole', 'Incorrect key: sk-secret'],
  ['cut where the log ends a text', 'Incorrect key: sk-secret'.padStart(402, '.')],
])('a key that the service repeats stays out of the log, %s', async (_how, answer) => {
  register();
  respond = response => response.writeHead(401).end(answer);
  // The window still gets the whole answer, because the key in its headers is its own.
  expect(await ask({ headers: { Authorization: 'Bearer sk-secret' } })).toMatchObject({ data: answer });
  // Looks for the beginning of the key, so that half a key would be noticed too.
  expect(JSON.stringify(vi.mocked(console.log).mock.calls)).not.toContain('sk-s');
});

test('a failure says why: nobody answers there, or the key may not be used', async () => {
  register();
  expect(await ask({ url: 'http://127.0.0.1:1/' })).toMatchObject({
    ok: false,
    status: 0,
    error: expect.stringMatching(/refused|bad port/i),
  });
  // Must never be called: the refusal has to come before anything is sent.
  respond = vi.fn();
  expect(await ask({ credentialRef: 'x' })).toMatchObject({ status: 0, error: 'refused' });
  expect(respond).not.toHaveBeenCalled();
});

test('a fresh Copilot token goes to Copilot alone, and once', async () => {
  // The refused addresses are plain HTTP, the domain as a prefix of another, the domain in the
  // query, and a name that merely ends in the same letters without a dot.
  for (const [address, belongs] of [
    [COPILOT, true],
    ['https://githubcopilot.com/', true],
    ['http://api.githubcopilot.com/', false],
    ['https://api.githubcopilot.com.example.com/', false],
    ['https://example.com/?api.githubcopilot.com', false],
    ['https://notgithubcopilot.com/', false],
  ] as const) {
    expect(isCopilotUrl(address), address).toBe(belongs);
  }

  register({ fetch: fetchAnswer });
  // Makes a new response for each call, since a body can be read only once.
  fetchAnswer.mockImplementation(async () => new Response('no', { status: 401 }));
  expect(await ask({ url: COPILOT, headers: { authorization: 'Bearer old' } })).toMatchObject({ status: 401 });
  // The repeated request is refused as well, and that second 401 is returned without a third try.
  expect(fetchAnswer).toHaveBeenCalledTimes(2);
  expect(new Headers(fetchAnswer.mock.calls[1]![1].headers).get('authorization')).toBe('Bearer fresh');

  // Another host also answers 401 but adds just one call, 2 + 1 = 3.
  await ask({ url: 'https://example.com/' });
  expect(fetchAnswer).toHaveBeenCalledTimes(3);
});

test('without a fresh token the first refusal stands', async () => {
  // A failed refresh leaves the first response untouched, so its body can still be read.
  register({ fetch: fetchAnswer, refreshCopilotToken: () => Promise.reject(new Error('signed out')) });
  fetchAnswer.mockImplementation(async () => new Response('no', { status: 403 }));
  expect(await ask({ url: COPILOT })).toMatchObject({ status: 403, data: 'no' });
  expect(fetchAnswer).toHaveBeenCalledTimes(1);
});

test('a stream keeps characters whole that a border cuts', async () => {
  register();
  const bytes = Buffer.from('data: 你好\n\n');
  respond = async response => {
    // "data: " takes six bytes, so the seventh is the first of the three bytes of "你".
    response.writeHead(200).write(bytes.subarray(0, 7));
    // Waits until the first piece has arrived, or both could come as one chunk and nothing would
    // be cut.
    await vi.waitFor(() => expect(events).toHaveLength(1));
    response.end(bytes.subarray(7));
  };
  expect(await stream('a')).toEqual({ ok: true, status: 200, statusText: 'OK' });
  await vi.waitFor(() => expect(events.at(-1)).toEqual(['api:stream:a:done', undefined]));
  expect(events.slice(0, -1).map(([, text]) => text)).toEqual(['data: ', '你好\n\n']);
  // The id was forgotten when the stream ended, so there is nothing left to cancel.
  expect(await call('api:stream:cancel', 'a')).toBe(false);
});

test('a stream ends once, whether cancelled, broken or refused', async () => {
  register();
  // Never calls `end`, so the stream stays open until it is cancelled or broken.
  respond = response => response.writeHead(200).write('x');
  await stream('a');
  expect(await call('api:stream:cancel', 'a')).toBe(true);
  await vi.waitFor(() => expect(events.at(-1)).toEqual(['api:stream:a:abort', undefined]));

  await stream('b');
  // The connection breaks without a cancel, so the end is an error and not an abort.
  server.closeAllConnections();
  await vi.waitFor(() => expect(events.at(-1)).toEqual(['api:stream:b:error', expect.any(String)]));

  // Starts from nothing, so that the last line proves that neither "c" nor "d" sent an event.
  events.length = 0;
  respond = response => response.writeHead(429).end('{"error":{"message":"slow down"}}');
  expect(await stream('c')).toMatchObject({ ok: false, status: 429, error: '{"error":{"message":"slow down"}}' });
  // Cancels while the server still owes its answer. That works because the stream's controller is
  // stored before the request goes out.
  respond = () => void call('api:stream:cancel', 'd');
  expect(await stream('d')).toMatchObject({ ok: false, status: 0 });
  expect(events).toEqual([]);
});

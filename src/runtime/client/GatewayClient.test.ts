/*
 * Tries the gateway client against a real WebSocket server on a local port. Each test starts with
 * a new server and a client that has already been greeted once. The server keeps its end of each
 * connection in `links`, so a test can cut a connection or send raw text through it, while the
 * mocks in `heard` record what the client reports. Together the tests cover the outcomes of a
 * request, reconnecting, and surviving bad input.
 */
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { until } from '@support/until';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type WebSocket, WebSocketServer } from 'ws';
import { GatewayClient } from './GatewayClient';

let server: WebSocketServer;
let client: GatewayClient;
/** The gateway's ends of all connections so far, the latest last. */
let links: WebSocket[];
/**
 * Shared by the tests, so the calls are cleared before each one; the counts below start from zero.
 */
const heard = { onHelloOk: vi.fn(), onConnectError: vi.fn(), onClose: vi.fn(), onEvent: vi.fn() };

/** Answers a hello and "echo", and nothing else. */
function serve(link: WebSocket): void {
  links.push(link);
  link.on('message', data => {
    const { id, method, params } = JSON.parse(String(data));
    if (method === 'hello' || method === 'echo') link.send(JSON.stringify({ id, result: params }));
    if (method === 'refuse') link.send(JSON.stringify({ id, error: { message: 'not today' } }));
  });
}

beforeEach(async () => {
  vi.clearAllMocks();
  links = [];
  // Port 0 lets the system choose a free port, which is known only after `listening`.
  server = new WebSocketServer({ host: '127.0.0.1', port: 0 }).on('connection', serve);
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const hello = { token: 't', clientDisplayName: 'n', clientVersion: '1', mode: 'm', role: 'r', scopes: [], caps: [] };
  client = new GatewayClient({ url: `ws://127.0.0.1:${port}`, ...hello, ...heard });
  client.start();
  // Once this returns, `links[0]` exists and requests can be sent.
  await greeted(1);
});
afterEach(() => {
  // The client stops first, or it would take the cut connection as a reason to come back.
  client.stop();
  for (const link of server.clients) link.terminate();
  server.close();
});

/**
 * Waits for the exact number, so one greeting too many fails the wait unless it comes after the
 * check has passed.
 */
const greeted = (times: number) => until(() => heard.onHelloOk.mock.calls.length === times, `greeting ${times}`);

test('tells an answer, a refusal, a silence and a lost link apart', async () => {
  expect(await client.request('echo', { a: 1 })).toEqual({ a: 1 });
  await expect(client.request('refuse')).rejects.toThrow('not today');
  // The server knows no method `wait` and stays silent, so only the client's own timeout can end
  // this request.
  await expect(client.request('wait', {}, { timeoutMs: 20 })).rejects.toThrow('gateway request timeout for wait');
  // Left unanswered on purpose: closing the link must reject a request that is still open, not
  // leave it hanging.
  const open = client.request('wait');
  links[0]!.close(1012, 'service restart');
  await expect(open).rejects.toThrow('gateway client disconnected');
  expect(heard.onClose).toHaveBeenCalledWith(1012, 'service restart');
});

test('comes back by itself until it is stopped, and once only after a new start', async () => {
  // Cuts the connection without a closing handshake, as a lost network would.
  links[0]!.terminate();
  await greeted(2);
  client.stop();
  client.start();
  await greeted(3);
  // Leaves time for a surplus connection to show up. The three expected ones are the first, the
  // one after the cut and the one after the new start; a reconnect left over from before the stop
  // would be a fourth.
  await new Promise(resolve => setTimeout(resolve, 400));
  expect(links).toHaveLength(3);
  expect(await client.request('echo', { b: 2 })).toEqual({ b: 2 });
  client.stop();
  await expect(client.request('echo')).rejects.toThrow('gateway client disconnected');
});

test('outlives what it cannot read, and mistakes of its callbacks', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  // Throws for the first event only, so the second shows that events still arrive afterwards.
  heard.onEvent.mockImplementationOnce(() => {
    throw new Error('a mistake');
  });
  // `null` is valid JSON but no object, so it tests something other than the text that doesn't
  // parse.
  for (const text of ['no json', 'null', '{"event":"tick","seq":1}', '{"event":"tick","seq":2}']) links[0]!.send(text);
  await until(() => heard.onEvent.mock.calls.length === 2, 'the second event');
  expect(heard.onEvent).toHaveBeenLastCalledWith({ event: 'tick', seq: 2 });
  // One call for all four messages together, so logging each unreadable message with
  // `console.error` as well would fail here.
  expect(logged).toHaveBeenCalledOnce();
  expect(await client.request('echo', { c: 3 })).toEqual({ c: 3 });
});

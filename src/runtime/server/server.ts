/*
 * Runs the gateway's local WebSocket port, with a plain HTTP route for health checks. An upgrade
 * request becomes a socket that `serve` keeps anonymous until a hello frame brings the right
 * token; then it is registered as a client. Later frames go to `answer`, which finds the method in
 * the given table and replies under the request's id. The shared `clients` take in new
 * connections, pass on the regular tick and are closed together with the server.
 */
import { createHash, timingSafeEqual } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { Duplex } from 'node:stream';
import { errorText } from '@shared/errorText';
import { parseJson, recordOf } from '@shared/json';
import {
  BROWSER_PORT_OFFSET,
  GATEWAY_AUTH_FAILED,
  GATEWAY_MAX_FRAME_BYTES,
  GATEWAY_NUMBERED_CALLS_CAP,
  GatewayCloseCode,
  HELLO_METHOD,
  HELLO_TIMEOUT_MS,
  type HelloAnswer,
  type RequestFrame,
  TICK_INTERVAL_MS,
  unknownMethodText,
} from '@shared/runtime/frames';
import type { WebSocket } from 'ws';
import { WebSocketServer } from 'ws';
import type { AgentBrowser } from '../browser/AgentBrowser';
import { openBrowserControl } from '../browser/control';
import { log, withoutSecrets } from '../log';
import { runtimeVersion } from '../version';
import { Client, type Clients } from './clients';
import type { Params } from './params';

/** Handles one request. Only methods about the connection itself need the client. */
export type Method = (params: Params, client: Client) => unknown;
export type Methods = Record<string, Method>;

interface ServerOptions {
  port: number;
  token: string;
  clients: Clients;
  methods: Methods;
  browser: AgentBrowser;
}

const HOST = '127.0.0.1';
/**
 * `timingSafeEqual` throws when the lengths differ. Hashing first makes both sides 32 bytes,
 * whatever was given.
 */
const digest = (text: string) => createHash('sha256').update(text).digest();

/** Opens the gateway's port. Returns a function that closes it. */
export async function openServer({ port, token, clients, methods, browser }: ServerOptions): Promise<() => void> {
  const expected = digest(token);
  // The type check must come first, because the token comes from parsed JSON, and hashing a number
  // would throw.
  const isToken = (given: unknown) => typeof given === 'string' && timingSafeEqual(digest(given), expected);

  const http = createServer((request, response) => {
    const healthy = request.method === 'GET' && request.url === '/health';
    response.writeHead(healthy ? 200 : 404, { 'content-type': 'application/json' });
    response.end(healthy ? '{"ok":true}' : '{"error":"not found"}');
  });
  const sockets = new WebSocketServer({
    noServer: true,
    perMessageDeflate: false,
    maxPayload: GATEWAY_MAX_FRAME_BYTES,
  });
  http.on('upgrade', (request, socket, head) => {
    // Only web pages send an origin, and they must not be able to try tokens. A client that has already left is no
    // error.
    if (request.headers.origin !== undefined) {
      socket.on('error', () => {});
      return socket.end('HTTP/1.1 403 Forbidden\r\n\r\n', () => socket.destroy());
    }
    sockets.handleUpgrade(request, socket, head, opened => serve(opened, socket, isToken, clients, methods));
  });
  // `once` rejects if an error such as a port in use comes first. The caller then gets that error
  // before the browser control and the timer exist.
  http.listen(port, HOST);
  await once(http, 'listening');

  const browserControl = openBrowserControl(port + BROWSER_PORT_OFFSET, isToken, browser);
  const ticking = setInterval(() => clients.raise('tick', { ts: Date.now() }), TICK_INTERVAL_MS);
  // `http.close` stops new connections but leaves upgraded sockets open, so the clients are closed
  // separately.
  return () => {
    clearInterval(ticking);
    clients.closeAll();
    http.close();
    browserControl.close();
  };
}

function serve(
  socket: WebSocket,
  wire: Duplex,
  isToken: (given: unknown) => boolean,
  clients: Clients,
  methods: Methods,
): void {
  // Stays undefined until the hello succeeds, and so decides how each frame is treated.
  let client: Client | undefined;
  const refuse = (reason: string) => socket.close(GatewayCloseCode.PolicyViolation, reason);
  const lateHello = setTimeout(() => refuse('no hello'), HELLO_TIMEOUT_MS);
  socket.on('error', error => log('gateway', `connection error: ${error.message}`));
  socket.on('close', () => clearTimeout(lateHello));

  const greet = ({ id, params }: RequestFrame) => {
    clearTimeout(lateHello);
    if (!isToken(params?.token)) {
      socket.send(JSON.stringify({ id, error: { message: GATEWAY_AUTH_FAILED } }));
      return refuse(GATEWAY_AUTH_FAILED);
    }
    client = new Client(socket, wire);
    // `add` runs at once. The function it returns becomes the close listener.
    socket.on('close', clients.add(client));
    const result: HelloAnswer = { version: runtimeVersion, caps: [GATEWAY_NUMBERED_CALLS_CAP] };
    client.send(JSON.stringify({ id, result }));
  };

  socket.on('message', data => {
    // Frames can still arrive after `close` was called. Without this check, a refused connection
    // could send another hello with a different token.
    if (socket.readyState !== socket.OPEN) return;
    const frame = parseRequest(data.toString());
    if (!frame) return refuse('not a request');
    // Not awaited, so a slow method does not hold up later frames. Answers can therefore overtake
    // each other, and the id tells which request each belongs to.
    if (client) void answer(frame, client, methods);
    else if (frame.method === HELLO_METHOD) greet(frame);
    else refuse('hello must come first');
  });
}

/**
 * Checks `id` and `method` only. The cast proves nothing about `params`, so `answer` passes them
 * through `recordOf`, and `isToken` accepts unknown values.
 */
function parseRequest(text: string): RequestFrame | undefined {
  const frame = recordOf(parseJson(text));
  return typeof frame.id === 'string' && typeof frame.method === 'string'
    ? (frame as unknown as RequestFrame)
    : undefined;
}

async function answer({ id, method, params }: RequestFrame, client: Client, methods: Methods): Promise<void> {
  try {
    // A plain lookup would also find inherited names such as `toString`.
    if (!Object.hasOwn(methods, method)) throw new Error(unknownMethodText(method));
    const result = await methods[method]!(recordOf(params), client);
    // `JSON.stringify` drops undefined members, so a method without a result would leave a reply
    // with just an id. Null becomes `{}` too, but false, 0 and empty text stay.
    client.send(JSON.stringify({ id, result: result ?? {} }));
  } catch (error) {
    client.send(JSON.stringify({ id, error: { message: withoutSecrets(errorText(error)) } }));
  }
}

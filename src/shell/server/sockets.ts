/*
 * Turns HTTP upgrade requests into bridge sockets and ties each one to a `Peer`. `acceptSockets`
 * checks the request itself, and `welcome` then waits for the token that selects the peer. From
 * then on each message must be a call, which goes to `called`. The peer hears `linked` once before
 * the first call, and `unlinked` when the socket closes.
 */
import type { IncomingMessage, Server } from 'node:http';
import type { Duplex } from 'node:stream';
import { type RawData, type WebSocket, WebSocketServer } from 'ws';
import type { CallMessage } from '../wire';

export const SOCKET_PATH = '/bridge';

const TOKEN_MS = 5_000;
const MAX_MESSAGE_BYTES = 256 << 20;

/** The page at the other end of a socket. */
export interface Peer {
  linked(socket: WebSocket): void;
  unlinked(socket: WebSocket): void;
  called(socket: WebSocket, call: CallMessage): void;
}

/** Accepts sockets of the bridge. Checks origin and host, then expects a token as the first message. */
export function acceptSockets(
  servers: Server[],
  ownHost: string,
  isOurs: (origin: string) => boolean,
  findPeer: (token: string) => Peer | undefined,
): void {
  // It has no port of its own, so one acceptor can serve the upgrades of all the servers.
  const acceptor = new WebSocketServer({ noServer: true, maxPayload: MAX_MESSAGE_BYTES, perMessageDeflate: false });

  const upgrade = (request: IncomingMessage, stream: Duplex, head: Buffer) => {
    const { origin = '', host } = request.headers;
    if (request.url !== SOCKET_PATH || !isOurs(origin) || host !== ownHost) {
      console.warn('[Shell] A socket from elsewhere was turned away.');
      // The client may have disconnected, which would be an unhandled error.
      stream.on('error', () => {});
      stream.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n');
      return;
    }
    acceptor.handleUpgrade(request, stream, head, socket => welcome(socket, findPeer));
  };
  for (const server of servers) server.on('upgrade', upgrade);
}

function welcome(socket: WebSocket, findPeer: (token: string) => Peer | undefined): void {
  const turnAway = (reason: string) => {
    console.warn(`[Shell] A bridge socket was closed: ${reason}.`);
    socket.terminate();
  };
  const late = setTimeout(() => turnAway('it sent no token'), TOKEN_MS);
  // A socket that emits an error without a listener would bring down the process.
  socket.on('error', error => console.warn(`[Shell] A bridge socket failed: ${error.message}.`));
  socket.once('close', () => clearTimeout(late));

  socket.once('message', (data: RawData) => {
    clearTimeout(late);
    const peer = findPeer(String(data));
    if (!peer) {
      turnAway('its token is wrong');
      return;
    }
    // Added while the token is being handled, this listener doesn't receive the token itself: an
    // emitter calls just the listeners it had when the event began.
    socket.on('message', (data: RawData) => {
      const call = parseCall(data);
      if (call) peer.called(socket, call);
      else turnAway('its message was no call');
    });
    // Registered before the peer gets the socket, so that no close after `linked` is missed.
    socket.once('close', () => peer.unlinked(socket));
    peer.linked(socket);
  });
}

function parseCall(data: RawData): CallMessage | undefined {
  try {
    const message = JSON.parse(String(data));
    const [id, channel, args] = message;
    // `[7, "files", []]` is a call, but `[7, "files"]` is not, because its arguments are
    // undefined. Something that can't be unpacked as a list, such as `{}`, throws above and is
    // rejected as well.
    return Number.isInteger(id) && typeof channel === 'string' && Array.isArray(args) ? message : undefined;
  } catch {
    return undefined;
  }
}

/*
 * Holds one WebSocket to the gateway and runs many requests over it at once, told apart by their
 * ids. `connect` opens the socket, `greet` sends the hello through the ordinary `request`, and
 * `receive` settles the entry in `open` that has the answer's id. When the socket closes, what is
 * still open is rejected and the next `connect` is scheduled, unless `stop` was called. A request
 * made while the socket is not open is rejected at once and never queued.
 */
import { parseJson } from '@shared/json';
import type { GatewayClientLike, GatewayClientOptions } from '@shared/runtime/client';
import {
  GATEWAY_CLIENT_DISCONNECTED,
  GATEWAY_DEFAULT_REQUEST_TIMEOUT_MS,
  GATEWAY_MAX_FRAME_BYTES,
  gatewayRequestTimeoutText,
  HELLO_METHOD,
  HELLO_TIMEOUT_MS,
  type HelloAnswer,
  type HelloParams,
} from '@shared/runtime/frames';
import WebSocket from 'ws';

interface OpenRequest {
  resolve(answer: any): void;
  reject(error: Error): void;
  timer?: NodeJS.Timeout;
}

const FIRST_RETRY_MS = 250;
const LONGEST_RETRY_MS = 5_000;

/** Keeps a connection to the gateway open and reconnects when it is lost. */
export class GatewayClient implements GatewayClientLike {
  private socket?: WebSocket;
  private stopped = true;
  /**
   * Doubles with each lost connection up to the limit: 250, 500, 1000, 2000, 4000, then 5000 ms.
   */
  private retryMs = FIRST_RETRY_MS;
  private retryTimer?: NodeJS.Timeout;
  private lastId = 0;
  private readonly open = new Map<string, OpenRequest>();

  constructor(private readonly options: GatewayClientOptions) {}

  start(): void {
    if (!this.stopped) return;
    this.stopped = false;
    this.connect();
  }

  /**
   * The socket closes later, so `onClose` is still called after this, unless `start` has put a new
   * socket in its place by then.
   */
  stop(): void {
    this.stopped = true;
    clearTimeout(this.retryTimer);
    this.socket?.close(1000);
    this.rejectAll();
  }

  request<Answer = unknown>(
    method: string,
    params: Record<string, unknown> = {},
    { timeoutMs = GATEWAY_DEFAULT_REQUEST_TIMEOUT_MS }: { timeoutMs?: number } = {},
  ): Promise<Answer> {
    const { socket } = this;
    if (socket?.readyState !== WebSocket.OPEN) return Promise.reject(new Error(GATEWAY_CLIENT_DISCONNECTED));
    const id = String(++this.lastId);
    return new Promise<Answer>((resolve, reject) => {
      const timer = setTimeout(() => {
        // An answer that comes after the timeout finds no entry in `receive` and is dropped.
        this.open.delete(id);
        reject(new Error(gatewayRequestTimeoutText(method)));
      }, timeoutMs);
      this.open.set(id, { resolve, reject, timer });
      socket.send(JSON.stringify({ id, method, params }));
    });
  }

  private connect(): void {
    const socket = new WebSocket(this.options.url, {
      perMessageDeflate: false,
      maxPayload: GATEWAY_MAX_FRAME_BYTES,
      handshakeTimeout: HELLO_TIMEOUT_MS,
    });
    this.socket = socket;
    socket.on('open', () => this.greet(socket));
    socket.on('message', data => this.receive(data.toString()));
    socket.on('error', error => {
      if (!this.stopped) this.call(this.options.onConnectError, error);
    });
    socket.on('close', (code, reason) => {
      // Ignore the old connection if the client has been restarted since.
      if (socket === this.socket) this.closed(code, reason.toString());
    });
  }

  private async greet(socket: WebSocket): Promise<void> {
    const { token, clientDisplayName, clientVersion, mode, role, scopes, caps } = this.options;
    const hello: HelloParams = { token, clientDisplayName, clientVersion, mode, role, scopes, caps };
    let answer: HelloAnswer;
    try {
      answer = await this.request(HELLO_METHOD, { ...hello }, { timeoutMs: HELLO_TIMEOUT_MS });
    } catch (error) {
      if (!this.stopped) this.call(this.options.onConnectError, error as Error);
      // No retry is scheduled here, because closing the socket leads to `closed`, which does it.
      socket.close();
      return;
    }
    // Reset only once the hello is accepted. Done on `open`, it would let a gateway that refuses
    // each hello be asked again every 250 ms.
    this.retryMs = FIRST_RETRY_MS;
    this.call(this.options.onHelloOk, answer);
  }

  private receive(text: string): void {
    // The fallback is for a parsed `null`, on which reading `event` would throw.
    const frame: any = parseJson(text) ?? {};
    if (frame.event) return void this.call(this.options.onEvent, frame);
    const request = this.open.get(frame.id);
    if (!request) return;
    this.open.delete(frame.id);
    clearTimeout(request.timer);
    if (frame.error) request.reject(new Error(frame.error.message));
    else request.resolve(frame.result);
  }

  private closed(code: number, reason: string): void {
    this.rejectAll();
    this.call(this.options.onClose, code, reason);
    // Checked after `onClose`, so that a callback which calls `stop` also prevents the next
    // attempt.
    if (this.stopped) return;
    this.retryTimer = setTimeout(() => this.connect(), this.retryMs);
    this.retryMs = Math.min(this.retryMs * 2, LONGEST_RETRY_MS);
  }

  private rejectAll(): void {
    for (const request of this.open.values()) {
      clearTimeout(request.timer);
      request.reject(new Error(GATEWAY_CLIENT_DISCONNECTED));
    }
    this.open.clear();
  }

  /** An error in a callback must not close the connection. */
  private call<Args extends unknown[]>(callback: ((...args: Args) => void) | undefined, ...args: Args): void {
    try {
      callback?.(...args);
    } catch (error) {
      console.error('[GatewayClient] a callback failed:', error);
    }
  }
}

import type { EventFrame, HelloAnswer, HelloParams } from './frames';

export interface GatewayClientOptions extends HelloParams {
  url: string;
  /** The handshake succeeded; again after each reconnection. */
  onHelloOk?: (answer: HelloAnswer) => void;
  /** An attempt to connect failed. Only a refused token makes a message with the word "auth". */
  onConnectError?: (error: Error) => void;
  onClose?: (code: number, reason: string) => void;
  onEvent?: (frame: EventFrame) => void;
}

/** What the runtime's own client module exports as `GatewayClient`. */
export interface GatewayClientLike {
  /** Connects, and connects again by itself until `stop`. */
  start(): void;
  stop(): void;
  request<Answer = unknown>(
    method: string,
    params?: Record<string, unknown>,
    options?: { timeoutMs?: number },
  ): Promise<Answer>;
}

export type GatewayClientConstructor = new (options: GatewayClientOptions) => GatewayClientLike;

import type { EventFrame, HelloAnswer, HelloParams } from './frames';

export interface GatewayClientOptions extends HelloParams {
  url: string;
  /** Called after every successful handshake, so also after reconnecting. */
  onHelloOk?: (answer: HelloAnswer) => void;
  /** Called after a failed attempt to connect. The message contains "auth" only if the token was refused. */
  onConnectError?: (error: Error) => void;
  onClose?: (code: number, reason: string) => void;
  onEvent?: (frame: EventFrame) => void;
}

/** The interface of the `GatewayClient` that the runtime's client module exports. */
export interface GatewayClientLike {
  /** Connects, and reconnects until `stop` is called. */
  start(): void;
  stop(): void;
  request<Answer = unknown>(
    method: string,
    params?: Record<string, unknown>,
    options?: { timeoutMs?: number },
  ): Promise<Answer>;
}

export type GatewayClientConstructor = new (options: GatewayClientOptions) => GatewayClientLike;

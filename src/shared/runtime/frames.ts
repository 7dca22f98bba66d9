/** What travels over the gateway's one WebSocket, one JSON text per message. */

export interface RequestFrame {
  id: string;
  method: string;
  params?: Record<string, unknown>;
}

export interface EventFrame<Name extends string = string, Payload = unknown> {
  event: Name;
  payload: Payload;
  /** One counter for the whole gateway: it rises with every event, whoever the event is for. */
  seq: number;
}

/** The first frame of every connection. */
export interface HelloParams {
  token: string;
  clientDisplayName: string;
  clientVersion: string;
  mode: string;
  role: string;
  scopes: string[];
  caps: string[];
}

export const HELLO_METHOD = 'hello';

/** The gateway's answer to it. */
export interface HelloAnswer {
  version: string;
  caps: string[];
}

/** The capability with which a client says that it wants tool events streamed. */
export const OPENCLAW_GATEWAY_TOOL_EVENTS_CAP = 'tool-events';
/** The capability with which a gateway says that its `agent` events carry the number of their model call. */
export const GATEWAY_NUMBERED_CALLS_CAP = 'numbered-calls';

export const GatewayCloseCode = {
  PolicyViolation: 1008,
  MessageTooBig: 1009,
  ServiceRestart: 1012,
} as const;

/** Largest frame that either end takes. */
export const GATEWAY_MAX_FRAME_BYTES = 256 * 1024 * 1024;
/** Largest `chat.send` frame that may be sent: the rest is room for estimates. */
export const OPENCLAW_CHAT_SEND_PAYLOAD_SAFE_LIMIT_BYTES = 240 * 1024 * 1024;

/** How long a connection may stay without its hello. */
export const HELLO_TIMEOUT_MS = 10_000;
export const TICK_INTERVAL_MS = 15_000;
/** Silence after which a connection counts as dead. */
export const TICK_TIMEOUT_MS = 60_000;
export const GATEWAY_DEFAULT_REQUEST_TIMEOUT_MS = 30_000;

/** The browser control port lies this far above the gateway's own. */
export const BROWSER_PORT_OFFSET = 2;

export const GATEWAY_AUTH_FAILED = 'gateway auth failed';
export const GATEWAY_CLIENT_DISCONNECTED = 'gateway client disconnected';
export const SERVICE_RESTART_REASON = 'service restart';

export function gatewayRequestTimeoutText(method: string): string {
  return `gateway request timeout for ${method}`;
}

export function unknownMethodText(method: string): string {
  return `unknown method: ${method}`;
}

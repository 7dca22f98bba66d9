/** The messages on the gateway's WebSocket, each a JSON text. */

export interface RequestFrame {
  id: string;
  method: string;
  params?: Record<string, unknown>;
}

export interface EventFrame<Name extends string = string, Payload = unknown> {
  event: Name;
  payload: Payload;
  /** Counts all events of the gateway, including those for other clients. */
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

/** The answer to `HelloParams`. */
export interface HelloAnswer {
  version: string;
  caps: string[];
}

/** Clients with this capability receive tool events while a tool runs. */
export const OPENCLAW_GATEWAY_TOOL_EVENTS_CAP = 'tool-events';
/** Gateways with this capability number the model calls in their `agent` events. */
export const GATEWAY_NUMBERED_CALLS_CAP = 'numbered-calls';

export const GatewayCloseCode = {
  PolicyViolation: 1008,
  MessageTooBig: 1009,
  ServiceRestart: 1012,
} as const;

/** Both ends close a connection that sends a larger frame. */
export const GATEWAY_MAX_FRAME_BYTES = 256 * 1024 * 1024;
/** The limit for `chat.send`. It is lower because the sender only estimates the size. */
export const OPENCLAW_CHAT_SEND_PAYLOAD_SAFE_LIMIT_BYTES = 240 * 1024 * 1024;

/** Connections without a hello are closed after this time. */
export const HELLO_TIMEOUT_MS = 10_000;
export const TICK_INTERVAL_MS = 15_000;
/** Without any message for this long, the connection is considered lost. */
export const TICK_TIMEOUT_MS = 60_000;
export const GATEWAY_DEFAULT_REQUEST_TIMEOUT_MS = 30_000;

/** The browser's control port is the gateway's port plus this number. */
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

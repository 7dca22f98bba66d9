import type { GatewayClientLike, GatewayClientOptions } from '@shared/runtime/client';
import { GATEWAY_NUMBERED_CALLS_CAP } from '@shared/runtime/frames';

type Answer = unknown | ((params: Record<string, any>) => unknown);

interface GatewayRequest {
  method: string;
  params: Record<string, any>;
}

/**
 * A gateway whose test says every word. Its client is this module's `GatewayClient`, loaded by path like the runtime's
 * own; the two find each other by their address.
 */
export class ScriptedGateway {
  static readonly modulePath = import.meta.filename;
  readonly url = `scripted:${++state.lastId}`;
  readonly requests: GatewayRequest[] = [];
  /** Answers by method; an error is thrown. Others get an empty record. */
  readonly answers: Record<string, Answer> = {
    'sessions.subscribe': { subscribed: true },
    'chat.send': ({ idempotencyKey }: Record<string, any>) => ({ runId: idempotencyKey }),
    'chat.history': { messages: [] },
    'sessions.list': { sessions: [] },
  };
  /** What the gateway says of itself. */
  caps = [GATEWAY_NUMBERED_CALLS_CAP];
  /** Connections are taken but not greeted. */
  silent = false;
  /** How many clients have come so far. */
  connections = 0;
  private client?: GatewayClient;
  private seq = 0;

  constructor() {
    state.gateways.set(this.url, this);
  }

  asked(method: string): GatewayRequest[] {
    return this.requests.filter(request => request.method === method);
  }

  connect(client: GatewayClient): void {
    this.client = client;
    this.connections++;
    if (!this.silent) client.options.onHelloOk?.({ version: '1', caps: this.caps });
  }

  raise(event: string, payload: unknown, seq = ++this.seq): void {
    this.client?.options.onEvent?.({ event, payload, seq });
  }

  /** Fails an attempt to connect. */
  refuse(reason: string): void {
    this.client?.options.onConnectError?.(new Error(reason));
  }

  /** Ends the connection as a gateway does that is gone. */
  close(code = 1006, reason = ''): void {
    this.client?.options.onClose?.(code, reason);
  }

  async answer(request: GatewayRequest): Promise<unknown> {
    this.requests.push(request);
    const answer = this.answers[request.method] ?? {};
    const given = typeof answer === 'function' ? await answer(request.params) : answer;
    if (given instanceof Error) throw given;
    return given;
  }
}

interface Shared {
  gateways: Map<string, ScriptedGateway>;
  lastId: number;
}

/** One for all copies of this module: each version that is loaded is another. */
const shared = globalThis as { scriptedGateways?: Shared };
shared.scriptedGateways ??= { gateways: new Map(), lastId: 0 };
const state = shared.scriptedGateways;

export class GatewayClient implements GatewayClientLike {
  private readonly gateway: ScriptedGateway;

  constructor(readonly options: GatewayClientOptions) {
    this.gateway = state.gateways.get(options.url)!;
  }

  start(): void {
    queueMicrotask(() => this.gateway.connect(this));
  }

  stop(): void {}

  request<Result>(method: string, params: Record<string, unknown> = {}): Promise<Result> {
    return this.gateway.answer({ method, params }) as Promise<Result>;
  }
}

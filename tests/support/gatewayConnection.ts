/*
 * Runs single tasks on a gateway over its client connection. Opening resolves once the gateway has
 * accepted the handshake; each run then sends a message under a fresh key, and incoming chat
 * events are matched to the waiting run by that key. Close when done.
 */
import { randomUUID } from 'node:crypto';
import { GatewayClient } from '@runtime/client/GatewayClient';
import type { ChatEvent } from '@shared/runtime/events';
import type { EventFrame } from '@shared/runtime/frames';

interface GatewayAddress {
  url: string | null;
  token: string | null;
}

/** A client of a gateway that the program started. */
export class GatewayConnection {
  /**
   * Keyed by the idempotency key of the request, which `hear` expects back as the event's `runId`.
   */
  private readonly waiting = new Map<string, (event: ChatEvent) => void>();

  private constructor(readonly client: GatewayClient) {}

  static async open({ url, token }: GatewayAddress): Promise<GatewayConnection> {
    let connection!: GatewayConnection;
    await new Promise<void>((resolve, reject) => {
      const client = new GatewayClient({
        url: url!,
        token: token!,
        clientDisplayName: 'test',
        clientVersion: '1',
        mode: 'backend',
        role: 'operator',
        scopes: ['operator.admin'],
        caps: ['tool-events'],
        onHelloOk: () => resolve(),
        onConnectError: reject,
        onEvent: frame => connection.hear(frame),
      });
      // Assigned before `start`, because the event callback reads this variable.
      connection = new GatewayConnection(client);
      client.start();
    });
    return connection;
  }

  /** Gives the agent a task and waits for its answer. */
  async run(message: string, cwd: string, sessionKey = 'agent:main:crubelai:test'): Promise<ChatEvent> {
    const idempotencyKey = randomUUID();
    // Registered before the request goes out, so an answer that overtakes the response to
    // `chat.send` still finds its run.
    const ended = new Promise<ChatEvent>(resolve => this.waiting.set(idempotencyKey, resolve));
    await this.client.request('chat.send', { sessionKey, message, idempotencyKey, deliver: false, cwd });
    return ended;
  }

  close(): void {
    this.client.stop();
  }

  private hear({ event, payload }: EventFrame): void {
    if (event !== 'chat') return;
    const chat = payload as ChatEvent;
    // Events of runs that were not started here find no entry and are dropped.
    this.waiting.get(chat.runId)?.(chat);
  }
}

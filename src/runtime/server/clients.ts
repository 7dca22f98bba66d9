import type { Duplex } from 'node:stream';
import type { GatewayEvents } from '@shared/runtime/events';
import { GatewayCloseCode, SERVICE_RESTART_REASON } from '@shared/runtime/frames';
import type { WebSocket } from 'ws';

/** If a socket has more unsent data, only the latest version of each growing text is kept for it. */
const CROWDED_BYTES = 1024 * 1024;

/** A connection that has completed the handshake. */
export class Client {
  subscribed = false;
  /** Unsent versions of growing texts. A newer version replaces the older one. */
  private readonly held = new Map<string, string>();

  constructor(
    private readonly socket: WebSocket,
    /** The stream under the socket. */
    private readonly wire: Duplex,
  ) {}

  send(frame: string): void {
    this.release();
    this.write(frame);
  }

  sendSnapshot(slot: string, frame: string): void {
    if (this.held.size === 0 && this.socket.bufferedAmount <= CROWDED_BYTES) return void this.write(frame);
    if (this.held.size === 0) this.releaseLater();
    this.held.set(slot, frame);
  }

  close(code: number, reason: string): void {
    this.socket.close(code, reason);
  }

  private release(): void {
    for (const frame of this.held.values()) this.write(frame);
    this.held.clear();
  }

  /** Frames sent in the same tick leave in one write. */
  private write(frame: string): void {
    if (this.wire.writableCorked === 0) {
      this.wire.cork();
      process.nextTick(() => this.wire.uncork());
    }
    this.socket.send(frame);
  }

  private releaseLater(): void {
    setTimeout(() => {
      if (this.held.size === 0 || this.socket.readyState !== this.socket.OPEN) return;
      if (this.socket.bufferedAmount > CROWDED_BYTES) return void this.releaseLater();
      this.release();
    }, 50);
  }
}

/** All clients that receive events. */
export class Clients {
  private readonly all = new Set<Client>();
  private seq = 0;

  add(client: Client): () => void {
    this.all.add(client);
    return () => this.all.delete(client);
  }

  raise<Name extends keyof GatewayEvents>(event: Name, payload: GatewayEvents[Name]): void {
    const seq = ++this.seq;
    if (this.all.size === 0) return;
    const frame = JSON.stringify({ event, payload, seq });
    const slot = snapshotSlot(event, payload);
    for (const client of this.all) {
      if (event === 'sessions.changed' && !client.subscribed) continue;
      if (slot) client.sendSnapshot(slot, frame);
      else client.send(frame);
    }
  }

  closeAll(): void {
    for (const client of this.all) client.close(GatewayCloseCode.ServiceRestart, SERVICE_RESTART_REASON);
  }
}

/**
 * Returns a key for events that contain the whole text so far. A later event with the same key replaces the earlier
 * one.
 */
function snapshotSlot(event: keyof GatewayEvents, payload: GatewayEvents[keyof GatewayEvents]): string | undefined {
  if (event !== 'agent') return undefined;
  const { runId, stream, data } = payload as GatewayEvents['agent'];
  return stream === 'assistant' || stream === 'thinking' ? `${runId} ${stream} ${data.call}` : undefined;
}

import { WEB_CONSOLE_CAPABILITIES } from '@shared/app/webConsole';
import { WebSocket } from 'ws';

const CLOSE_MS = 1_000;
/** Browsers freeze pages that nobody looks at. Such a page connects again later, and loads what it has missed. */
const MOST_UNSENT_BYTES = 16 * 1024 ** 2;

/** The open pages of paired browsers. Every event goes to all of them. */
export class EventSockets {
  private readonly sockets = new Set<WebSocket>();
  private sequence = 0;

  get count(): number {
    return this.sockets.size;
  }

  add(socket: WebSocket): void {
    this.sockets.add(socket);
    const remove = () => this.sockets.delete(socket);
    socket.on('close', remove).on('error', remove);
    socket.send(this.buildFrame('web.ready', WEB_CONSOLE_CAPABILITIES));
  }

  publish = (topic: string, payload?: unknown): void => {
    if (this.sockets.size === 0) return;
    const frame = this.buildFrame(topic, payload);
    for (const socket of this.sockets) {
      if (socket.bufferedAmount > MOST_UNSENT_BYTES) socket.terminate();
      else if (socket.readyState === WebSocket.OPEN) socket.send(frame);
    }
  };

  closeAll(): void {
    for (const socket of this.sockets) {
      socket.close(1001, 'server stopping');
      // A page that hangs must not hold up the end of the program.
      const patience = setTimeout(() => socket.terminate(), CLOSE_MS);
      socket.once('close', () => clearTimeout(patience));
    }
    this.sockets.clear();
  }

  private buildFrame(topic: string, payload: unknown): string {
    this.sequence += 1;
    return JSON.stringify({ sequence: this.sequence, topic, payload });
  }
}

/*
 * Numbers each call, sends it as JSON over a WebSocket and settles its promise when an answer with
 * the same number arrives. Messages that start with a channel name go to the listeners instead.
 * When the socket closes, open calls are rejected and a new connection is tried until one
 * succeeds.
 */
import { Events } from '../events';
import {
  type AnswerMessage,
  type CallMessage,
  DISCONNECTED,
  type EventMessage,
  findHoles,
  type PageSettings,
  RECONNECTED,
} from '../wire';

const RETRY_MS = 250;

interface OpenCall {
  resolve(value: unknown): void;
  reject(reason: Error): void;
}

/** The page's side of the bridge: calls, events, and a socket that reconnects. */
export class Link {
  private settings: PageSettings;
  /**
   * Set only while connected, so `invoke` never sends on a socket that is still connecting.
   */
  private socket: WebSocket | undefined;
  private waiting: string[] = []; // calls made before the socket is connected
  private calls = new Map<number, OpenCall>();
  private lastId = 0;
  private events = new Events<Record<string, (payload: any) => void>>();
  readonly on = this.events.on;

  constructor(settings: PageSettings) {
    this.settings = settings;
    this.connect(false);
  }

  invoke(channel: string, ...args: unknown[]): Promise<any> {
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      const holes = findHoles(args);
      const call: CallMessage = holes.length ? [id, channel, args, holes] : [id, channel, args];
      // Comes before the call is stored: if the arguments can't be serialized, the promise rejects
      // and no entry stays behind.
      const text = JSON.stringify(call);
      this.calls.set(id, { resolve, reject });
      if (this.socket) this.socket.send(text);
      else this.waiting.push(text);
    });
  }

  private connect(again: boolean): void {
    const socket = new WebSocket(this.settings.socket);
    socket.onopen = () => {
      // The token has to be the first message, ahead of the waiting calls.
      socket.send(this.settings.token);
      for (const text of this.waiting.splice(0)) socket.send(text);
      this.socket = socket;
      if (again) this.events.emit(RECONNECTED, undefined);
    };
    socket.onmessage = event => this.receive(JSON.parse(event.data));
    socket.onclose = () => {
      // False when the attempt never connected. Waiting calls then stay queued for the next one
      // instead of being rejected.
      const wasOpen = this.socket === socket;
      this.socket = undefined;
      if (wasOpen) {
        this.rejectCalls();
        this.events.emit(DISCONNECTED, undefined);
      }
      // Once a connection has been lost, `again` stays true through failed attempts, so the next
      // success still emits RECONNECTED.
      setTimeout(() => this.connect(again || wasOpen), RETRY_MS);
    };
  }

  private receive(message: AnswerMessage | EventMessage): void {
    if (typeof message[0] === 'string') {
      this.events.emit(message[0], message[1]);
      return;
    }
    const call = this.calls.get(message[0]);
    this.calls.delete(message[0]);
    // A third element carries the error text; a shorter answer is a success.
    if (message.length === 3) call?.reject(new Error(message[2]));
    else call?.resolve(message[1]);
  }

  private rejectCalls(): void {
    const calls = [...this.calls.values()];
    this.calls.clear();
    for (const call of calls) call.reject(new Error('The connection to the main process was lost.'));
  }
}

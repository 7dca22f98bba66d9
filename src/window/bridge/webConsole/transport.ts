import type { WebConsoleCapabilities } from '@shared/app/webConsole';
import { isRecord } from '@shared/json';
import { t } from '@window/services/i18n';

const RECONNECT_MS = 1_500;

type Listener = (payload: any) => void;

/** Carries the bridge between a browser's page and the program. */
export class WebConsoleTransport {
  private readonly listeners = new Map<string, Listener[]>();

  /** Pairs this browser if it was opened by a link, and returns what it may do. */
  async initialize(): Promise<WebConsoleCapabilities> {
    const token = new URLSearchParams(location.hash.slice(1)).get('pair');
    if (token) {
      const answer = await post('/api/pair', { token });
      // The token must not stay in the history.
      history.replaceState(history.state, '', location.pathname + location.search);
      if (!answer.ok) throw new Error(t('webPairingExpired'));
    }
    const answer = await fetch('/api/capabilities');
    if (!answer.ok) throw new Error(t('webNotPaired'));
    const capabilities = await answer.json();
    this.connectEvents();
    return capabilities;
  }

  /** `method` is the member's path in the bridge: "cowork.startSession". */
  async invoke(method: string, params: unknown[]): Promise<any> {
    const answer = await post('/api/rpc', { id: crypto.randomUUID(), method, params }).catch(() => {
      throw new Error(t('webNotReached')); // the browser's own words are English and name no program
    });
    const body = await answer.json().catch(() => undefined);
    if (answer.ok && body?.ok) return body.result;
    const message = isRecord(body?.error) ? String(body.error.message) : '';
    // Some begin with a code, which says nothing to a user.
    throw new Error(message.replace(/^WEB_[A-Z_]+:/, '') || t('webCallFailed', { method }));
  }

  subscribe(topic: string, callback: Listener): () => void {
    // Wrapped, so that a callback can be registered twice and removed once.
    const entry: Listener = payload => callback(payload);
    this.listeners.set(topic, [...(this.listeners.get(topic) ?? []), entry]);
    return () => {
      this.listeners.set(
        topic,
        this.listeners.get(topic)!.filter(other => other !== entry),
      );
    };
  }

  private connectEvents(isLost = false): void {
    const socket = new WebSocket(`${location.protocol === 'https:' ? 'wss:' : 'ws:'}//${location.host}/api/events`);
    let wasOpen = false;
    socket.onmessage = ({ data }) => {
      // The first event says that the server has accepted us.
      if (!wasOpen && isLost) this.raise('bridge:reconnected', undefined);
      wasOpen = true;
      this.receive(data);
    };
    socket.onclose = () => {
      if (wasOpen) this.raise('bridge:disconnected', undefined);
      this.connectAgain(isLost || wasOpen);
    };
  }

  /** Firefox makes a page wait longer after each socket that fails, so first find out whether the program answers. */
  private connectAgain(isLost: boolean): void {
    setTimeout(async () => {
      const answer = await fetch('/api/capabilities').catch(() => undefined);
      if (answer?.ok) this.connectEvents(isLost);
      else this.connectAgain(isLost);
    }, RECONNECT_MS);
  }

  private receive(data: string): void {
    try {
      const { topic, payload } = JSON.parse(data);
      this.raise(topic, payload);
    } catch (error) {
      console.warn('[WebConsole] 忽略无效事件：', error);
    }
  }

  private raise(topic: string, payload: unknown): void {
    for (const listener of this.listeners.get(topic) ?? []) {
      try {
        listener(payload);
      } catch (error) {
        reportError(error); // one listener's fault keeps no other from hearing
      }
    }
  }
}

function post(address: string, body: unknown): Promise<Response> {
  return fetch(address, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  });
}

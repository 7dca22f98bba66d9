/*
 * Puts a bridge built by makeBridge on the window and answers its calls from a table of handlers
 * in the same process. Calls are logged on their way to a handler, and emit reaches the listeners
 * that were registered for a channel.
 */
import { makeBridge } from '@window/bridge/install';

export type Handlers = Record<string, (...args: any[]) => unknown>;

/** A page whose main process is the given handlers and a key-value store in memory. */
export function installTestBridge(handlers: Handlers = {}, stored: Record<string, unknown> = {}) {
  const listeners = new Map<string, Set<(payload: any) => void>>();
  const calls: { channel: string; args: unknown[] }[] = [];
  const known: Handlers = {
    'store:get': key => structuredClone(stored[key]),
    'store:set': (key, value) => {
      // A copy, as on reading, so later changes to the caller's object do not reach the store.
      stored[key] = structuredClone(value);
    },
    'store:delete': key => delete stored[key],
    ...handlers,
  };

  const value = makeBridge({
    invoke: async (channel, ...args) => {
      // Logged before the lookup, so a call that fails for want of a handler is listed too.
      calls.push({ channel, args });
      const handler = known[channel];
      if (!handler) throw new Error(`No handler for "${channel}".`);
      return handler(...args);
    },
    on: (channel, callback) => {
      const set = listeners.get(channel) ?? new Set();
      listeners.set(channel, set.add(callback));
      return () => set.delete(callback);
    },
    pathForFile: async file => `/files/${file.name}`,
    platform: 'linux',
    arch: 'x64',
    frameless: false,
  });
  // Configurable, so a second install in the same window replaces the bridge instead of throwing.
  Object.defineProperty(window, 'desktopBridge', { value, configurable: true });

  return {
    calls,
    stored,
    /** Sends an event of the main process. */
    emit: (channel: string, payload?: unknown) => {
      // Goes through a copy, so listeners added or removed by a listener count only from the next
      // event.
      for (const listener of [...(listeners.get(channel) ?? [])]) listener(payload);
    },
  };
}

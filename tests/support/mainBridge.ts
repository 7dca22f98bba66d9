/*
 * Wraps the real main bridge around a fake shell with one window. Handlers that the bridge
 * registers land in a map, from which `ask` calls them as a page would. Events flow the other way
 * into two lists, one for the window and one for browsers.
 */
import { createMainBridge } from '@main/bridge/mainBridge';
import type { RequestHandler } from '@main/bridge/types';
import type { Page } from '@shell/types';

type Sent = [channel: string, payload?: any];

export type TestBridge = ReturnType<typeof createTestBridge>;

/** The main process's bridge with a single window, whose requests the test makes and whose events it keeps. */
export function createTestBridge() {
  const handlers = new Map<string, RequestHandler>();
  const sent: Sent[] = [];
  const sentToBrowsers: Sent[] = [];
  const page = { send: (...event: Sent) => void sent.push(event), on: () => () => {} } as unknown as Page;

  const shell = {
    handle(channel: string, handler: RequestHandler) {
      handlers.set(channel, handler);
      // Registration returns its own undo, after which `handled` is false for the channel.
      return () => void handlers.delete(channel);
    },
    windows: { all: () => [{ destroyed: false, page }] as never },
  };
  const bridge = createMainBridge(shell);
  bridge.setWebConsoleEventPublisher((...event) => sentToBrowsers.push(event));
  return {
    bridge,
    page,
    sent,
    sentToBrowsers,
    handled: (channel: string) => handlers.has(channel),
    async ask(channel: string, ...args: unknown[]): Promise<any> {
      const handler = handlers.get(channel);
      if (!handler) throw new Error(`No handler for "${channel}".`);
      // The sender is the same page object that the window list holds. Errors of the handler reach
      // the test as a rejection.
      return handler({ sender: page }, ...args);
    },
  };
}

import type { Off, Page } from '@shell/types';

export type RequestHandler = (event: { sender: Page }, ...args: any[]) => unknown;

/** What the domains of the main process need of the windows. Handed to each when it is built. */
export interface MainBridge {
  /** Answers a request channel. There is one handler per channel; the web console reaches the same one. */
  registerHandler(channel: string, handler: RequestHandler): Off;
  /** Sends an event to every live window. */
  sendToWindows(channel: string, payload?: unknown): void;
}

import { readFileSync } from 'node:fs';
import { App, type AppOptions } from './app/app';
import { Browsers } from './browser/browsers';
import { later } from './later';
import { WindowServer } from './server/server';
import type { Off, Page, Shell, ShellWindow } from './types';
import { BrowserWindow } from './window/window';
import { ShellCall } from './wire';

export interface ShellOptions extends AppOptions {
  /** The folder with the built page of the windows. */
  windowRoot: string;
  /** The file with the built script that makes the bridge object. */
  bridgeScript: string;
}

type Handler = (event: { sender: Page }, ...args: any[]) => unknown;

/** The desktop as a Chromium browser offers it. */
export function createShell(options: ShellOptions): Shell {
  const windows = new Set<BrowserWindow>();
  const handlers = new Map<string, Handler>();
  const server = new WindowServer(options.windowRoot);
  const browsers = new Browsers(
    () => app.paths.userData,
    () => server.resolverRule,
  );
  const app = new App(options, server, () => {
    for (const window of windows) window.release();
    return browsers.closeAll();
  });

  const answer = (window: BrowserWindow, channel: string, args: unknown[]): unknown => {
    if (channel === ShellCall.State) return window.refresh(args[0] === true);
    const handler = handlers.get(channel);
    if (!handler) throw new Error(`No handler for "${channel}".`);
    return handler({ sender: window.page }, ...args);
  };

  const gone = (window: BrowserWindow) => {
    windows.delete(window);
    if (windows.size === 0) app.lastWindowClosed();
  };

  const failed = (_window: BrowserWindow, error: Error) => {
    console.error(error.message);
    app.fail();
  };

  const standing: Partial<Shell> = {
    app,
    windows: {
      create(wanted) {
        const bridgeScript = readFileSync(options.bridgeScript, 'utf8');
        const window = new BrowserWindow(wanted, { server, browsers, bridgeScript, answer, gone, failed });
        windows.add(window);
        return window;
      },
      all: (): ShellWindow[] => [...windows],
    },
    handle(channel, handler): Off {
      if (handlers.has(channel)) throw new Error(`There is a handler for "${channel}" already.`);
      handlers.set(channel, handler);
      return () => handlers.delete(channel);
    },
    scheme(name, answer) {
      const off = server.schemes.add(name, answer);
      for (const window of windows) window.page.refreshPatterns();
      return off;
    },
    responseHeaders: change => server.changeHeaders(change),
    ...later,
  };
  return standing as Shell;
}

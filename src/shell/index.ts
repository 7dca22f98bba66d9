/*
 * Builds the parts of the shell and joins them into one object, mostly through closures, so that
 * parts made early can reach parts made later. A message from a page arrives through the windows,
 * is looked up by channel in a shared map and goes to the handler registered there. One proxies
 * object serves the fetch, the mode switch and the `direct` flag of the browsers, so a change of
 * mode reaches all three. Order matters where a part is passed by value: the windows need the app,
 * server, browsers and screens, and the dialogs need the windows.
 */
import { App, type AppOptions } from './app/app';
import { Browsers } from './browser/browsers';
import { createClipboard } from './desktop/clipboard';
import { readIcon } from './desktop/icon';
import { createLoginItem } from './desktop/loginItem/loginItem';
import { openSystemEntry, readMasterKey } from './desktop/masterKey';
import { Notifications } from './desktop/notifications';
import { openExternal, openPath, reveal } from './desktop/open';
import { PageNotifications } from './desktop/pageNotifications';
import { Power } from './desktop/power';
import { Screens } from './desktop/screens';
import { SessionBus } from './desktop/sessionBus';
import { Tray } from './desktop/tray/tray';
import { Dialogs } from './dialogs/dialogs';
import type { Language } from './dialogs/texts';
import { createFetch } from './net/fetch';
import { Proxies } from './net/proxies';
import { WindowServer } from './server/server';
import type { Page, Shell } from './types';
import { Windows } from './window/windows';

export interface ShellOptions extends AppOptions {
  /** The folder with the built window. */
  windowRoot: string;
  /** The built script that creates the bridge object. */
  bridgeScript: string;
  /** The built script for the frames in windows with a bridge. */
  frameScript: string;
  /** The built script that runs the system's proxy file. */
  proxyFileScript: string;
  /** Called whenever a dialog opens. */
  language(): Language;
}

/**
 * The page that sent the message comes in `event`, apart from its arguments. The result, plain or
 * a promise, is handed back through `answer`.
 */
type Handler = (event: { sender: Page }, ...args: any[]) => unknown;

/** Implements the shell with a Chromium browser. */
export function createShell(options: ShellOptions): Shell {
  const handlers = new Map<string, Handler>();
  const proxies = new Proxies(options.proxyFileScript);
  const screens = new Screens();
  const bus = new SessionBus();
  const server = new WindowServer(options.windowRoot);
  // A function instead of values, because `app` is assigned only below and the mode can change
  // later. Calling it before that assignment would throw.
  const browsers = new Browsers(() => ({
    userData: app.paths.userData,
    resolverRule: server.resolverRule,
    direct: proxies.mode === 'direct',
  }));
  const app: App = new App(options, {
    // Only a launch that gets the claim restores the screens; for another one the falsy result
    // goes back at once.
    async claim(launch, launched) {
      const claimed = await server.claim(app.paths.userData, launch, launched);
      if (claimed) await screens.restore(app.paths.userData);
      return claimed;
    },
    async release() {
      // Stop listening first, so that the next launch starts a new program instead of contacting this one.
      server.close();
      // `windows` and `notifications` are assigned further down, so a release may run only after
      // this function has finished.
      windows.release();
      await Promise.all([browsers.closeAll(), notifications.closeAll()]);
    },
  });
  const windows = new Windows({
    app,
    server,
    browsers,
    screens,
    bridgeScript: options.bridgeScript,
    frameScript: options.frameScript,
    answer(sender, channel, args) {
      const handler = handlers.get(channel);
      if (!handler) throw new Error(`No handler for "${channel}".`);
      return handler({ sender }, ...args);
    },
  });

  const notifications =
    process.platform === 'linux'
      ? new Notifications(bus, options.name, options.language)
      : new PageNotifications(windows);

  return {
    app,
    windows,
    // One channel has one handler: a second registration throws instead of replacing the first.
    // The returned function frees the channel for a new one.
    handle(channel, handler) {
      if (handlers.has(channel)) throw new Error(`There is a handler for "${channel}" already.`);
      handlers.set(channel, handler);
      return () => handlers.delete(channel);
    },
    scheme(name, answer) {
      // Add the scheme before the open pages refresh their patterns, or the refresh would miss it.
      const off = server.schemes.add(name, answer);
      for (const window of windows.all()) window.page.refreshPatterns();
      return off;
    },
    responseHeaders: change => server.changeHeaders(change),
    dialogs: new Dialogs(windows, options.language, () => app.paths.downloads),
    clipboard: createClipboard(() => windows.drawable()?.page),
    desktop: { openExternal, openPath, reveal, icon: readIcon },
    net: {
      fetch: createFetch(proxies),
      setProxyMode(mode) {
        proxies.mode = mode;
      },
      resolveProxy: url => proxies.describe(url),
    },
    secrets: { masterKey: () => readMasterKey(() => openSystemEntry(options.name)) },
    screen: screens,
    notifications,
    power: new Power(bus, options.name),
    tray: new Tray(options.name),
    loginItem: createLoginItem(() => app.ownCommand),
    attention: { badge() {}, overlay() {}, flash() {} },
    microphone: { decide: mayRecord => windows.decideRecording(mayRecord) },
  };
}

/*
 * Keeps the program's open windows and answers what their pages ask of the shell. A page's call
 * arrives at the `answer` function that `create` gives each window: it goes to the handler
 * registered for its channel, or else to the world's own `answer`. Windows enter the shared set in
 * `create` and leave it in `gone`, which also closes the windows they own and tells the app when
 * none is left. `create` throws until the server has an origin.
 */
import { readFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import type { App } from '../app/app';
import type { Browsers } from '../browser/browsers';
import { openExternal } from '../desktop/open';
import { broughtIntoSight, type Screens } from '../desktop/screens';
import type { WindowServer } from '../server/server';
import type { Off, Page, Size, WindowOptions } from '../types';
import { ShellCall } from '../wire';
import type { WindowPage } from './page';
import { BrowserWindow, type BrowserWindowOptions } from './window';

/**
 * The result goes back to the caller as it is, so a handler may return a promise.
 */
type Handler = (window: BrowserWindow, args: unknown[]) => unknown;

/** Schemes that pages can open in other programs. Others could run code. */
const OPENED_BY_PAGES = /^(https?|mailto|tel):/i;

/**
 * The longest that `wake` waits for a page to load.
 */
const WAKING_MS = 30_000;

export interface WindowsWorld {
  app: App;
  server: WindowServer;
  browsers: Browsers;
  screens: Screens;
  bridgeScript: string;
  frameScript: string;
  /** Handles calls that are not meant for the shell. */
  answer(page: WindowPage, channel: string, args: unknown[]): unknown;
}

export class Windows {
  private world: WindowsWorld;
  private windows = new Set<BrowserWindow>();
  /**
   * Handlers by channel. Registering a name again replaces its earlier handler.
   */
  private calls = new Map<string, Handler>();

  constructor(world: WindowsWorld) {
    this.world = world;
    // Arguments come from a page and are `unknown`, so each handler converts them: anything but
    // `true` counts as not focused.
    this.onCall(ShellCall.State, (window, [focused]) => window.refresh(focused === true));
    this.onCall(ShellCall.FilePath, (window, [name]) => window.page.pathOfFile(String(name)));
    this.onCall(ShellCall.OpenUrl, (window, [url]) => this.openFromPage(window, String(url)));
    this.onCall(ShellCall.Screens, (_window, [state]) => this.screensChanged(state));
  }

  /** The browser knows only pages that may record and pages that may not, so each request is decided before it. */
  decideRecording(mayRecord: (page: Page, mediaTypes: string[]) => boolean): void {
    this.onCall(ShellCall.Microphone, async (window, [types]) => {
      // Drops whatever is not a string: `['audio', 3]` becomes `['audio']`, and a value that is no
      // array becomes an empty list.
      const mediaTypes = Array.isArray(types) ? types.filter(type => typeof type === 'string') : [];
      await window.page.allowMicrophone(mayRecord(window.page, mediaTypes));
    });
  }

  /** Registers the handler for a call from the shell's script in the page. */
  onCall(name: string, handler: Handler): void {
    this.calls.set(name, handler);
  }

  /**
   * Only windows with the `bridge` option get the two scripts, which are read from disk anew for
   * each window.
   */
  create(options: BrowserWindowOptions): BrowserWindow {
    const { server, browsers, screens, bridgeScript, frameScript } = this.world;
    if (!server.origin) throw new Error('A window needs the lock of its user data directory: call lock() first.');
    const window = new BrowserWindow(options, {
      server,
      browsers,
      screens,
      bridgeScript: options.bridge ? readFileSync(bridgeScript, 'utf8') : '',
      frameScript: options.bridge ? readFileSync(frameScript, 'utf8') : '',
      // The handler is looked up at the time of the call, so one registered after the window was
      // created still applies.
      answer: (window, channel, args) => {
        const own = this.calls.get(channel);
        return own ? own(window, args) : this.world.answer(window.page, channel, args);
      },
      failed: (window, error) => this.failed(window, error),
      gone: window => this.gone(window),
    });
    this.windows.add(window);
    return window;
  }

  /**
   * Returns a copy, so callers can close windows while they go through it.
   */
  all = (): BrowserWindow[] => [...this.windows];

  /** Returns a window that can show a dialog, preferably the owner. */
  drawable(owner?: unknown): BrowserWindow | undefined {
    // A dialog needs a page that has the bridge and is connected at this moment.
    const able = this.all().filter(window => window.options.bridge && window.page.linkedNow);
    return able.find(window => window === owner) ?? able.find(window => window.focused) ?? able[0];
  }

  /** Opens the page of a window that started hidden, and so has none yet. The window stays hidden. */
  async wake(): Promise<BrowserWindow | undefined> {
    const window = this.all().find(({ options }) => options.bridge);
    if (!window) return undefined;
    let off: Off = () => undefined;
    // Listens before the reload, so that the event can't be missed.
    const loaded = new Promise<void>(resolve => {
      off = window.page.on('loaded', resolve);
    });
    if (!window.page.loading) window.page.reload();
    // With `ref: false` the timer doesn't keep the process alive. When the time runs out nothing
    // is thrown; `drawable` then decides whether any window can be used.
    await Promise.race([loaded, wait(WAKING_MS, undefined, { ref: false })]);
    off();
    return this.drawable(window);
  }

  /** Lets all pages close without asking. */
  release(): void {
    for (const window of this.windows) window.release();
  }

  private gone(window: BrowserWindow): void {
    // The owner leaves the set before its children are closed, so it no longer counts as open.
    this.windows.delete(window);
    for (const child of this.windows) if (child.options.owner === window) child.destroy();
    if (this.windows.size === 0) this.world.app.lastWindowClosed();
  }

  private failed(window: BrowserWindow, error: Error): void {
    console.error(error.message);
    // After that, the program can continue without a window. The next launch or click opens it again.
    if (!this.all().some(open => open.wasReady)) this.world.app.fail();
    else if (!window.wasReady) window.destroy();
  }

  private screensChanged(state: unknown): void {
    const { screens } = this.world;
    screens.update(state);
    for (const window of this.windows) {
      // Minimised windows are left alone, and so are those for which `broughtIntoSight` returns
      // nothing.
      const bounds = window.minimised ? undefined : broughtIntoSight(window.bounds, screens.workAreas());
      if (bounds) window.setBounds(bounds);
    }
  }

  private async openFromPage(owner: BrowserWindow, url: string): Promise<void> {
    // The owner's `popup` option is asked first. An address it accepts opens in a window of the
    // program, whatever its scheme.
    const popup = owner.options.popup?.(url);
    if (popup) {
      const { title, mayNavigate } = popup;
      // The popup gets no `bridge` option, so it receives no scripts and `drawable` never picks
      // it. Its `owner` makes it close together with that window.
      this.create({ url, title, mayNavigate, owner, bounds: centredOn(owner, popup), background: '#ffffff' });
      return;
    }
    if (!OPENED_BY_PAGES.test(url)) {
      console.warn(`[Shell] A page wanted to open an address of the scheme "${url.split(':', 1)[0]}"; it was refused.`);
      return;
    }
    await openExternal(url);
  }
}

/**
 * An owner at x 100 with width 1000 and a popup of width 500 give x = 100 + 500 / 2 = 350. A popup
 * wider than its owner sticks out equally on both sides.
 */
function centredOn({ bounds }: { bounds: WindowOptions['bounds'] }, { width, height }: Size) {
  const x = Math.round(bounds.x + (bounds.width - width) / 2);
  const y = Math.round(bounds.y + (bounds.height - height) / 2);
  return { x, y, width, height };
}

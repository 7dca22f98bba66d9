import { randomBytes, randomUUID } from 'node:crypto';
import type { CDPSession, Protocol } from 'puppeteer-core';
import type { Browser } from '../browser/browser';
import { type Browsers, drawProfile, MAIN_PROFILE } from '../browser/browsers';
import { Events } from '../events';
import { EMPTY_PATH, type WindowServer } from '../server/server';
import type { Cancel, MenuItem, Off, Rect, ShellWindow, WindowOptions } from '../types';
import { type Geometry, raisedSize, readGeometry } from './geometry';
import { WindowPage } from './page';
import { wrapBridgeScript } from './script';

type WindowEvents = {
  close(cancel: Cancel): void;
  closed(): void;
  ready(): void;
  focus(): void;
  blur(): void;
  resize(): void;
  move(): void;
  maximise(): void;
  unmaximise(): void;
  fullScreen(on: boolean): void;
};

/** `mayNavigate` is for windows that a page has opened: they may not go everywhere. */
export type BrowserWindowOptions = WindowOptions & { mayNavigate?(url: string): boolean };

export interface WindowWorld {
  server: WindowServer;
  browsers: Browsers;
  bridgeScript: string;
  answer(window: BrowserWindow, channel: string, args: unknown[]): unknown;
  /** The browser could not be started, so there is nothing to see of this window. */
  failed(window: BrowserWindow, error: Error): void;
  gone(window: BrowserWindow): void;
}

/** How long a browser whose pages are gone has to say whether it crashed. */
const LAST_WORD_MS = 500;

const SETTLE_MS = 200;

/** A window of ours: an app window of the browser. It outlives the browser when its owner wants it to. */
export class BrowserWindow implements ShellWindow {
  readonly page: WindowPage;
  readonly frameless = false;
  readonly options: BrowserWindowOptions;
  destroyed = false;
  visible: boolean;
  focused = false;
  #world: WindowWorld;
  #events = new Events<WindowEvents>();
  readonly on = this.#events.on;
  #geometry: Geometry;
  #profile: string;
  #browser: Browser | undefined;
  #session: CDPSession | undefined;
  #windowId = 0;
  #background: string;
  #closing = false;
  #wasReady = false;
  #home: string;
  #retreat: Off = () => undefined;
  #raising: NodeJS.Timeout | undefined;

  constructor(options: BrowserWindowOptions, world: WindowWorld) {
    this.options = options;
    this.#world = world;
    this.#background = options.background;
    this.#profile = options.profile === 'fresh' ? drawProfile() : MAIN_PROFILE;
    this.visible = !options.hidden;
    const { bounds } = options;
    this.#geometry = { bounds, normalBounds: bounds, minimised: false, maximised: false, fullScreen: false };
    this.#home = homeOf(options, world.server.origin);
    this.page = new WindowPage({
      answer: (_page, channel, args) => world.answer(this, channel, args),
      schemeRoute: url => world.server.schemeRoute(url),
      schemePatterns: () => world.server.schemes.patterns,
      ...(options.bridge && this.#admit()),
      mayNavigate: url => this.#mayNavigate(url),
      closing: () => this.#closingAsked(),
      ready: () => this.#becomeReady(),
      reopen: () => this.#open(),
    });
    this.#open();
  }

  get bounds() {
    return this.#geometry.bounds;
  }
  get normalBounds() {
    return this.#geometry.normalBounds;
  }
  get minimised() {
    return this.#geometry.minimised;
  }
  get maximised() {
    return this.#geometry.maximised;
  }
  get fullScreen() {
    return this.#geometry.fullScreen;
  }

  show(): void {
    this.visible = true;
    if (!this.#session) this.#open();
    else if (this.minimised) this.restore();
  }

  hide(): void {
    // A browser window cannot vanish and keep its page.
    this.visible = false;
    this.minimise();
  }

  restore(): void {
    this.visible = true;
    this.#setState(this.maximised ? 'maximized' : 'normal');
  }

  minimise(): void {
    this.#setState('minimized');
  }

  focus(): void {
    if (this.minimised) this.restore();
    this.#session?.send('Page.bringToFront').catch(() => undefined);
  }

  maximise(on: boolean): void {
    this.#setState(on ? 'maximized' : 'normal');
  }

  leaveFullScreen(): void {
    if (this.fullScreen) this.#setState('normal');
  }

  setBounds({ x, y, width, height }: Rect): void {
    this.#command({ left: x, top: y, width, height });
  }

  setColours({ bg, windowBg }: { bg: string; symbol: string; windowBg: string }): void {
    this.#background = windowBg;
    // The browser paints the frame of an app window in this colour.
    const script = `(colour => {
      const meta = document.querySelector('meta[name="theme-color"]') ?? document.createElement('meta');
      meta.name = 'theme-color';
      meta.content = colour;
      document.head.append(meta);
    })(${JSON.stringify(bg)})`;
    this.page.run(script).catch(() => undefined);
  }

  /** A window with the system's frame has the system's menu. */
  menu(_items: MenuItem[], _x: number, _y: number): void {}

  close(): void {
    if (this.destroyed || this.#closingAsked()) return;
    this.destroy();
  }

  async destroy(): Promise<void> {
    if (this.destroyed) return;
    this.#closing = true;
    const session = this.#session;
    this.#finish();
    await session?.send('Page.close').catch(() => undefined);
  }

  /** From now on the page may go without a question: the program ends. */
  release(): void {
    this.#closing = true;
  }

  /** Looks at the window again after its page has seen a change. */
  async refresh(focused: boolean): Promise<void> {
    const session = this.#session;
    if (!session) return;
    const { bounds, windowId } = await session.send('Browser.getWindowForTarget');
    this.#windowId = windowId;
    const before = this.#geometry;
    const now = readGeometry(before, bounds);
    if (before.minimised && !now.minimised) {
      // On its way back to the screen a window passes through places that are none.
      now.bounds = before.bounds;
      now.normalBounds = before.normalBounds;
      setTimeout(() => this.refresh(this.focused), SETTLE_MS);
    }
    this.#geometry = now;
    if (!now.minimised) this.visible = true;

    const hasFocus = focused && !now.minimised;
    if (hasFocus !== this.focused) {
      this.focused = hasFocus;
      this.#events.emit(hasFocus ? 'focus' : 'blur');
    }
    if (now.bounds.width !== before.bounds.width || now.bounds.height !== before.bounds.height) {
      this.#events.emit('resize');
      this.#raiseSize();
    }
    if (now.bounds.x !== before.bounds.x || now.bounds.y !== before.bounds.y) this.#events.emit('move');
    if (now.maximised !== before.maximised) this.#events.emit(now.maximised ? 'maximise' : 'unmaximise');
    if (now.fullScreen !== before.fullScreen) this.#events.emit('fullScreen', now.fullScreen);
  }

  #mayNavigate(url: string): boolean {
    if (this.options.bridge) return new URL(url).origin === new URL(this.#home).origin;
    return this.options.mayNavigate?.(url) ?? true;
  }

  #admit() {
    const { server, bridgeScript } = this.#world;
    const token = randomBytes(32).toString('base64url');
    this.#retreat = server.admit(token, {
      linked: socket => this.page.linked(socket),
      unlinked: socket => this.page.unlinked(socket),
      called: (socket, call) => this.page.called(socket, call),
    });
    const { origin } = new URL(this.#home);
    const { platform, arch } = process;
    const settings = { socket: server.socketUrl, token, platform, arch, frameless: this.frameless };
    return { origin, script: wrapBridgeScript(bridgeScript, origin, settings) };
  }

  async #open(): Promise<void> {
    const query = new URLSearchParams({
      background: this.#background,
      title: this.options.title,
      window: randomUUID(),
    });
    const url = `${this.#world.server.origin}${EMPTY_PATH}?${query}`;
    try {
      const wanted = this.normalBounds;
      const { browser, session, gone, placed } = await this.#world.browsers.open(this.#profile, url, wanted);
      this.#browser = browser;
      this.#session = session;
      this.#windowId = 0;
      gone.then(() => this.#lost(session));
      if (this.maximised) this.#setState('maximized');
      else if (!placed) this.setBounds(wanted);
      await this.page.attach(session, this.#home);
      await this.refresh(this.focused);
    } catch (error) {
      if (this.destroyed || this.#closing) return;
      this.#world.failed(this, error as Error);
    }
  }

  #becomeReady(): void {
    if (this.#wasReady) return;
    this.#wasReady = true;
    this.#events.emit('ready');
    // The window is there from the first moment; one that nobody wants to see yet leaves the screen now.
    if (!this.visible) this.minimise();
  }

  /** Answers whether the window stays. */
  #closingAsked(): boolean {
    if (this.#closing) return false;
    const stays = this.#events.ask('close');
    this.#closing = !stays;
    return stays;
  }

  /** The page has gone: closed by the user, by us, or with a browser that crashed. */
  async #lost(session: CDPSession): Promise<void> {
    if (this.#session !== session) return;
    this.#session = undefined;
    this.page.detach();
    if (this.destroyed) return;
    const patience = new Promise<boolean>(resolve => setTimeout(resolve, LAST_WORD_MS, false));
    const crashed = !this.#closing && (await Promise.race([this.#browser?.ended, patience]));
    if (crashed) {
      this.page.end('crashed');
      return;
    }
    if (!this.#closingAsked()) this.#finish();
    else this.visible = false;
  }

  #finish(): void {
    if (this.destroyed) return;
    this.destroyed = true;
    this.visible = false;
    this.#retreat();
    clearTimeout(this.#raising);
    this.#world.gone(this);
    this.#events.emit('closed');
  }

  #setState(windowState: Protocol.Browser.WindowState): void {
    const minimised = windowState === 'minimized';
    // Without a page there is nobody to report the change: it holds from the next opening on.
    const maximised = this.#session || minimised ? this.maximised : windowState === 'maximized';
    this.#geometry = { ...this.#geometry, minimised, maximised };
    this.#command({ windowState });
  }

  async #command(bounds: Protocol.Browser.Bounds): Promise<void> {
    const session = this.#session;
    if (!session) return;
    try {
      this.#windowId ||= (await session.send('Browser.getWindowForTarget')).windowId;
      await session.send('Browser.setWindowBounds', { windowId: this.#windowId, bounds });
    } catch (error) {
      console.warn(`[Shell] The window did not take ${JSON.stringify(bounds)}: ${(error as Error).message}`);
    }
  }

  /** The browser lets the user make its windows as small as it likes. */
  #raiseSize(): void {
    clearTimeout(this.#raising);
    this.#raising = setTimeout(() => {
      const { fixedSize, bounds, minimum } = this.options;
      const size = raisedSize(this.bounds, fixedSize ? bounds : minimum);
      if (size && !this.minimised) this.#command(size);
    }, SETTLE_MS);
  }
}

function homeOf({ url, html }: WindowOptions, origin: string): string {
  if (html !== undefined) return `data:text/html;charset=utf-8;base64,${Buffer.from(html).toString('base64')}`;
  return url ?? `${origin}/`;
}

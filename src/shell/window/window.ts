import { randomBytes, randomUUID } from 'node:crypto';
import type { CDPSession } from 'puppeteer-core';
import type { Browser } from '../browser/browser';
import { type Browsers, drawProfile, MAIN_PROFILE } from '../browser/browsers';
import type { Scheme } from '../browser/preferences';
import type { Screens } from '../desktop/screens';
import { Events } from '../events';
import { EMPTY_PATH, type WindowServer } from '../server/server';
import type { MenuItem, Off, Rect, ShellWindow, WindowEvents, WindowOptions } from '../types';
import { WindowPage } from './page';
import { Placement } from './placement';
import { wrapBridgeScript } from './script';

/** Windows opened by a page have `mayNavigate`, which limits the sites they can visit. */
export type BrowserWindowOptions = WindowOptions & { mayNavigate?(url: string): boolean };

export interface WindowWorld {
  server: WindowServer;
  browsers: Browsers;
  screens: Pick<Screens, 'dark' | 'readDark'>;
  bridgeScript: string;
  frameScript: string;
  answer(window: BrowserWindow, channel: string, args: unknown[]): unknown;
  /** Called when the browser can't be started, so that the window stays invisible. */
  failed(window: BrowserWindow, error: Error): void;
  gone(window: BrowserWindow): void;
}

/** After its last page is gone, the browser has this long to report a crash. */
const LAST_WORD_MS = 500;

/** A window of the program, shown as an app window of the browser. It outlives the browser if its owner wants it to. */
export class BrowserWindow implements ShellWindow {
  readonly page: WindowPage;
  readonly frameless = false;
  readonly options: BrowserWindowOptions;
  destroyed = false;
  visible: boolean;
  focused = false;
  /** Whether the page has ever been shown. */
  wasReady = false;
  private world: WindowWorld;
  private events = new Events<WindowEvents>();
  readonly on = this.events.on;
  private placement: Placement;
  private profile: string;
  private browser: Browser | undefined;
  private session: CDPSession | undefined;
  private opening = false;
  /** How often the window has begun to get a page. */
  private openings = 0;
  private pageFocused = false;
  private background: string;
  private frameColour = '';
  private closing = false;
  private home: string;
  private retreat: Off = () => undefined;

  constructor(options: BrowserWindowOptions, world: WindowWorld) {
    this.options = options;
    this.world = world;
    this.background = options.background;
    this.profile = options.profile === 'fresh' ? drawProfile() : MAIN_PROFILE;
    this.visible = !options.hidden;
    const { bounds, minimum, fixedSize } = options;
    this.placement = new Placement(bounds, fixedSize ? { fixed: bounds } : { minimum }, {
      resize: () => this.events.emit('resize'),
      move: () => this.events.emit('move'),
      maximise: () => this.events.emit('maximise'),
      unmaximise: () => this.events.emit('unmaximise'),
      fullScreen: on => this.events.emit('fullScreen', on),
      restored: () => {
        this.visible = true;
        this.followFocus();
      },
    });
    this.home = homeOf(options, world.server.origin);
    this.page = new WindowPage({
      answer: (_page, channel, args) => world.answer(this, channel, args),
      schemeRoute: url => world.server.schemeRoute(url),
      schemePatterns: () => world.server.schemes.patterns,
      ...(options.bridge && this.admit()),
      mayNavigate: url => this.mayNavigate(url),
      closing: () => this.closingAsked(),
      ready: () => this.becomeReady(),
      reopen: () => {
        if (!this.destroyed) this.open();
      },
    });
    if (options.hidden) this.stayAway();
    else this.open();
  }

  get bounds() {
    return this.placement.geometry.bounds;
  }
  get normalBounds() {
    return this.placement.geometry.normalBounds;
  }
  get minimised() {
    return this.placement.geometry.minimised;
  }
  get maximised() {
    return this.placement.geometry.maximised;
  }
  get fullScreen() {
    return this.placement.geometry.fullScreen;
  }

  show(): void {
    this.visible = true;
    if (!this.session) {
      this.open();
      return;
    }
    if (this.page.crashed) this.page.reload();
    if (this.minimised) this.restore();
  }

  hide(): void {
    // A browser window can't be hidden without losing its page.
    this.visible = false;
    this.minimise();
  }

  restore(): void {
    this.visible = true;
    this.placement.setState(this.maximised ? 'maximized' : 'normal');
  }

  minimise(): void {
    this.placement.setState('minimized');
  }

  focus(): void {
    if (this.minimised) this.restore();
    this.session?.send('Page.bringToFront').catch(() => undefined);
  }

  maximise(on: boolean): void {
    this.placement.setState(on ? 'maximized' : 'normal');
  }

  leaveFullScreen(): void {
    if (this.fullScreen) this.placement.setState('normal');
  }

  setBounds(bounds: Rect): void {
    this.placement.setBounds(bounds);
  }

  setColours({ bg, windowBg }: { bg: string; symbol: string; windowBg: string }): void {
    this.background = windowBg;
    this.frameColour = bg;
    this.paintFrame();
  }

  /** Windows with a system frame have the system's menu. */
  menu(_items: MenuItem[], _x: number, _y: number): void {}

  close(): void {
    if (this.destroyed || this.closingAsked()) return;
    this.destroy();
  }

  async destroy(): Promise<void> {
    if (this.destroyed) return;
    this.closing = true;
    const session = this.session;
    this.finish();
    await session?.send('Page.close').catch(() => undefined);
  }

  /** Lets the page close without asking, because the program is ending. */
  release(): void {
    this.closing = true;
  }

  /** Reads the window's state after the page has reported a change. */
  async refresh(focused: boolean): Promise<void> {
    this.pageFocused = focused;
    await this.placement.look();
    this.followFocus();
  }

  private followFocus(): void {
    // The browser shows a hidden window for a moment when it opens. The user has not seen anything in it.
    const focused = this.pageFocused && this.visible && !this.minimised;
    if (focused === this.focused) return;
    this.focused = focused;
    if (focused) this.followSystemColours();
    this.events.emit(focused ? 'focus' : 'blur');
  }

  /** If the window is dark and the system is not, the browser has to be dark too, or the first frames are white. */
  private scheme(): Scheme {
    const isDark = isDarkColour(this.background);
    if (isDark === this.world.screens.dark) return 'system';
    return isDark ? 'dark' : 'light';
  }

  /** A browser with colours of its own reports them to its pages as the system's, so we tell the pages ourselves. */
  private async followSystemColours(): Promise<void> {
    if (!this.browser || this.browser.scheme === 'system') return;
    this.page.showDark(await this.world.screens.readDark());
  }

  private mayNavigate(url: string): boolean {
    if (this.options.bridge) return new URL(url).origin === new URL(this.home).origin;
    return this.options.mayNavigate?.(url) ?? true;
  }

  private admit() {
    const { server, bridgeScript, frameScript } = this.world;
    const token = randomBytes(32).toString('base64url');
    const { origin } = new URL(this.home);
    this.retreat = server.admit(token, origin, {
      linked: socket => this.page.linked(socket),
      unlinked: socket => this.page.unlinked(socket),
      called: (socket, call) => this.page.called(socket, call),
    });
    const { platform, arch } = process;
    const settings = { socket: server.socketUrl, token, platform, arch, frameless: this.frameless };
    return { origin, frameScript, script: wrapBridgeScript(bridgeScript, origin, settings) };
  }

  /** Each new browser window is seen for a moment, so a hidden one gets its browser when it is first shown. */
  private stayAway(): void {
    this.page.loading = false;
    this.wasReady = true;
    setImmediate(() => this.events.emit('ready'));
  }

  private async open(): Promise<void> {
    if (this.opening) return;
    this.opening = true;
    this.openings += 1;
    try {
      const first = this.firstPage();
      const { browser, session, gone, placed } = await this.world.browsers.open(this.profile, first.url, {
        bounds: this.normalBounds,
        scheme: this.scheme(),
      });
      if (this.destroyed) {
        await session.send('Page.close');
        return;
      }
      this.browser = browser;
      this.session = session;
      gone.then(() => this.lost(session));
      // Ignored: if the page has been closed, its own event reports it.
      if (browser.scheme !== 'system') this.page.showDark(this.world.screens.dark);
      this.followSystemColours();
      await Promise.all([
        this.placement.enter(session, placed),
        this.page.attach(session, this.home, first.open),
      ]).catch(error => {
        console.warn(`[Shell] The window did not get its page: ${error.message}`);
      });
    } catch (error) {
      if (!this.closing) this.world.failed(this, error as Error);
    } finally {
      this.opening = false;
    }
  }

  /**
   * Where a window begins. Its unique address identifies the window in the browser. Our own page waits behind it; all
   * others are loaded in the place of an empty page.
   */
  private firstPage(): { url: string; open?(): void } {
    const { bridge, html, title } = this.options;
    if (bridge && html === undefined) return this.world.server.entrance(this.home);
    const query = new URLSearchParams({ background: this.background, title, window: randomUUID() });
    return { url: `${this.world.server.origin}${EMPTY_PATH}?${query}` };
  }

  /** The browser takes the colour of the frame from the page. */
  private paintFrame(): void {
    if (!this.frameColour) return;
    const script = `(colour => {
      const meta = document.querySelector('meta[name="theme-color"]') ?? document.createElement('meta');
      meta.name = 'theme-color';
      meta.content = colour;
      document.head.append(meta);
    })(${JSON.stringify(this.frameColour)})`;
    this.page.run(script).catch(() => undefined);
  }

  private becomeReady(): void {
    this.paintFrame();
    if (!this.wasReady) {
      this.wasReady = true;
      this.events.emit('ready');
    }
    // The browser shows every window at once, so a hidden one is minimised now.
    if (!this.visible) this.minimise();
  }

  /** Returns whether the window stays open. */
  private closingAsked(): boolean {
    if (this.closing) return false;
    const stays = this.events.ask('close');
    this.closing = !stays;
    return stays;
  }

  /** Called when the page is gone: closed by the user, by us, or by a crash. */
  private async lost(session: CDPSession): Promise<void> {
    if (this.session !== session) return;
    this.session = undefined;
    this.page.detach();
    this.placement.leave();
    if (this.destroyed) return;
    const { openings } = this;
    const patience = new Promise<boolean>(resolve => setTimeout(resolve, LAST_WORD_MS, false));
    const crashed = !this.closing && (await Promise.race([this.browser?.ended, patience]));
    // The user has asked for the window meanwhile, so it is neither closed nor in need of a new page.
    if (this.openings > openings) return;
    if (crashed) {
      this.page.end('crashed');
      return;
    }
    if (!this.closingAsked()) this.finish();
    else this.visible = false;
  }

  private finish(): void {
    if (this.destroyed) return;
    this.destroyed = true;
    this.visible = false;
    this.retreat();
    this.placement.leave();
    this.world.gone(this);
    this.events.emit('closed');
  }
}

function isDarkColour(colour: string): boolean {
  const [red = 0, green = 0, blue = 0] = (colour.match(/[\da-f]{2}/gi) ?? []).map(part => Number.parseInt(part, 16));
  return 0.3 * red + 0.6 * green + 0.1 * blue < 128;
}

function homeOf({ url, html }: WindowOptions, origin: string): string {
  if (html !== undefined) return `data:text/html;charset=utf-8;base64,${Buffer.from(html).toString('base64')}`;
  return url ?? `${origin}/`;
}

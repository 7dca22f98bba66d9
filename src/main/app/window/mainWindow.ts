import { EventEmitter } from 'node:events';
import { APP_NAME } from '@main/ground/constants';
import { developmentUrl } from '@main/ground/development';
import { APP_CONFIG_KEY } from '@shared/app/appConfig';
import type { Cancel, Shell, ShellWindow } from '@shell/types';
import type { Lifecycle } from '../lifecycle';
import { followDevelopmentServer } from './development';
import { hideMainWindowForClose } from './hide';
import { scheduleReload } from './reload';
import { wecomPopup } from './wecom';
import {
  AppWindowStoreKey,
  MIN_APP_WINDOW_HEIGHT,
  MIN_APP_WINDOW_WIDTH,
  resolveInitialAppWindowState,
} from './windowState';
import { createWindowStatePersistManager } from './windowStatePersist';

const LOAD_TIMEOUT_MS = 30_000;

interface Events {
  /** A page has finished loading. */
  loaded: [ShellWindow];
  focus: [];
  /** Raised when the page is gone: after a navigation, a crash or when the window is closed. */
  pageLost: [];
}

export interface MainWindowDeps {
  shell: Shell;
  store: { get(key: string): unknown; set(key: string, value: unknown): void };
  lifecycle: Lifecycle;
  /** The first window stays away until somebody asks for it. */
  startsHidden: boolean;
}

/** Manages the main window. Closing only hides it. It survives a crash of its page or browser. */
export class MainWindow extends EventEmitter<Events> {
  private window: ShellWindow | undefined;
  private becomeReady = () => {};
  /** Resolved when the first window has something to show, or stays hidden. What can wait for that does. */
  readonly ready = new Promise<void>(resolve => {
    this.becomeReady = resolve;
  });
  private hidden: boolean;
  private readonly state;
  /** The colours last given to the window. */
  private colours = coloursOf(undefined, false);

  constructor(private readonly deps: MainWindowDeps) {
    super();
    const { store, shell, startsHidden } = deps;
    this.hidden = startsHidden;
    this.state = createWindowStatePersistManager({ window: () => this.window, store, screen: shell.screen });
  }

  /** The open window, if there is one. */
  get current(): ShellWindow | undefined {
    return this.window?.destroyed ? undefined : this.window;
  }

  /** Creates the window, or focuses it if it exists. */
  create() {
    if (this.current) {
      surface(this.current);
      return;
    }
    const { shell, store } = this.deps;
    const initial = resolveInitialAppWindowState(store.get(AppWindowStoreKey.State), this.state.getDisplayWorkAreas());
    const { isMaximized, ...bounds } = initial;
    this.colours = this.storedColours();
    this.window = shell.windows.create({
      bounds,
      minimum: { width: MIN_APP_WINDOW_WIDTH, height: MIN_APP_WINDOW_HEIGHT },
      title: APP_NAME,
      background: this.colours.windowBg,
      titleBar: process.platform === 'darwin' ? 'inset' : process.platform === 'win32' ? 'none' : 'overlay',
      bridge: true,
      hidden: this.hidden,
      url: developmentUrl(),
      popup: wecomPopup,
    });
    if (isMaximized) this.window.maximise(true);
    this.watchPage(this.window);
    this.watchWindow(this.window);
    if (developmentUrl()) followDevelopmentServer(this.window);
    // The size has to be corrected before the window is shown.
    this.state.bindWindowEvents(initial);
    const { hidden } = this;
    this.hidden = false;
    this.window.on('ready', () => {
      if (!hidden) this.current?.show();
      this.becomeReady();
    });
  }

  /** Focuses the window if there is one. */
  focus(reason: string) {
    if (this.current) focusWindow(this.current, reason);
  }

  /** Like `focus`, but creates the window if necessary. */
  focusForReason(reason: string) {
    const window = this.ensureForReason(reason);
    if (window) focusWindow(window, reason);
    else console.warn(`[Main] no main window was available after ${reason}`);
  }

  ensureForReason(reason: string): ShellWindow | undefined {
    if (this.current) return this.current;
    console.log(`[Main] recreating main window after ${reason}`);
    this.create();
    return this.current;
  }

  /** Applies the theme from the settings. If it has not changed, colours set by the page stay. */
  updateTitleBarOverlay() {
    const colours = this.storedColours();
    if (colours === this.colours) return;
    this.colours = colours;
    this.current?.setColours(colours);
  }

  private storedColours() {
    return coloursOf(this.deps.store.get(APP_CONFIG_KEY), this.deps.shell.screen.dark);
  }

  private watchPage(window: ShellWindow) {
    const { page } = window;
    const loadTimeout = setTimeout(() => {
      if (!page.loading) return;
      console.warn('Window load timed out, attempting to reload...');
      scheduleReload('load-timeout', page);
    }, LOAD_TIMEOUT_MS);
    window.on('closed', () => clearTimeout(loadTimeout));

    page.on('loaded', () => {
      clearTimeout(loadTimeout);
      this.state.emitState();
      this.emit('loaded', window);
    });
    page.on('failed', (code, text) => console.error('Page failed to load:', code, text));
    page.on('navigating', ({ isMainFrame, isInPlace }) => {
      if (isMainFrame && !isInPlace) this.emit('pageLost');
    });
    page.on('ended', reason => {
      this.emit('pageLost');
      console.error('Window render process gone:', reason);
      scheduleReload(`render-process-gone (${reason})`, page);
    });
  }

  private watchWindow(window: ShellWindow) {
    window.on('focus', () => this.emit('focus'));
    window.on('close', cancel => this.onClose(window, cancel));
    window.on('closed', () => {
      this.state.cleanup();
      this.emit('pageLost');
      if (this.window === window) this.window = undefined;
    });
  }

  private onClose(window: ShellWindow, cancel: Cancel) {
    this.state.cleanup();
    this.state.persist();
    const { isQuitting } = this.deps.lifecycle;
    console.log(
      `[Main] main window close event, isQuitting=${isQuitting}, platform=${process.platform}, fullscreen=${window.fullScreen}, visible=${window.visible}`,
    );
    if (isQuitting || developmentUrl()) return;
    cancel();
    hideMainWindowForClose(window);
  }
}

function surface(window: ShellWindow) {
  // Show it first: the browser may have ended, and this restarts it.
  window.show();
  if (window.minimised) window.restore();
  window.focus();
}

function focusWindow(window: ShellWindow, reason: string) {
  try {
    surface(window);
    console.log(`[Main] focused main window after ${reason}`);
  } catch (error) {
    console.error(`[Main] failed to focus main window after ${reason}:`, error);
  }
}

const COLOURS = {
  dark: { bg: '#0F1117', symbol: '#E6E8EE', windowBg: '#0F1117' },
  light: { bg: '#F8F9FB', symbol: '#1F2430', windowBg: '#F8F9FB' },
};

/** Returns the colours for the window's frame and background. */
function coloursOf(appConfig: unknown, systemIsDark: boolean) {
  return COLOURS[resolveThemeFromConfig(appConfig, systemIsDark)];
}

function resolveThemeFromConfig(appConfig: unknown, systemIsDark: boolean): 'dark' | 'light' {
  const theme = (appConfig as { theme?: unknown } | undefined)?.theme;
  if (theme === 'dark' || theme === 'light') return theme;
  return systemIsDark ? 'dark' : 'light';
}

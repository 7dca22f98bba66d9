/** Removes what was registered. */
export type Off = () => void;
export type Size = { width: number; height: number };
export type Rect = Size & { x: number; y: number };
export type On<E> = <K extends keyof E>(event: K, listener: E[K]) => Off;
export type Cancel = () => void;

/** Everything that the program needs of the desktop. */
export interface Shell {
  app: {
    paths: Record<'appData' | 'userData' | 'temp' | 'downloads' | 'home' | 'app' | 'resources', string>;
    packaged: boolean;
    version: string;
    locale: string;
    ready: boolean;
    /** Has to be called before `lock`. The variables make another start use the same directory. */
    setUserData(path: string, variables?: Record<string, string>): void;
    /** Returns false if the program is already running. That instance has then received our arguments. */
    lock(): Promise<boolean>;
    whenReady(): Promise<void>;
    quit(): void;
    exit(code: number): void;
    /** Starts the program again after this process has ended. */
    relaunch(executable?: string): void;
    /** Lets the system open links with these schemes in the program. Only for the usual user data directory. */
    deepLinks(schemes: string[]): Promise<void>;
    on: On<AppEvents>;
  };
  windows: { create(options: WindowOptions): ShellWindow; all(): ShellWindow[] };
  handle(channel: string, handler: (event: { sender: Page }, ...args: any[]) => unknown): Off;
  scheme(name: string, answer: (request: Request) => Promise<Response>): Off;
  /** Changes the headers of responses that the program itself sends to a window. */
  responseHeaders(change: (url: string, headers: Record<string, string[]>) => Record<string, string[]>): Off;
  dialogs: {
    /** Returns an empty list if the user cancels. */
    open(o: {
      owner?: ShellWindow;
      title?: string;
      kind: 'file' | 'files' | 'directory';
      filters?: Filter[];
      startPath?: string;
    }): Promise<string[]>;
    save(o: { owner?: ShellWindow; title?: string; path: string; filters?: Filter[] }): Promise<string | undefined>;
    message(o: {
      owner?: ShellWindow;
      type: string;
      title: string;
      message: string;
      buttons: string[];
    }): Promise<{ response: number; checkboxChecked: boolean }>;
    /** Works without an open window. Prints to the terminal if no page can be shown. */
    error(title: string, text: string): Promise<void>;
  };
  clipboard: { text(text: string): Promise<void>; image(bytes: Uint8Array): Promise<void> };
  desktop: {
    openExternal(url: string): Promise<void>;
    /** Returns an empty text, or the reason for a failure. */
    openPath(path: string): Promise<string>;
    reveal(path: string): Promise<void>;
    icon(path: string): Promise<Uint8Array | undefined>;
  };
  net: {
    /** Uses the proxies of the current mode. */
    fetch(url: string, init?: RequestInit): Promise<Response>;
    setProxyMode(mode: 'system' | 'direct'): void;
    resolveProxy(url: string): Promise<string>;
  };
  /** Returns 32 bytes from the system's key store, or null if it can't be used. */
  secrets: { masterKey(): Promise<Uint8Array | null> };
  screen: { workAreas(): Rect[]; dark: boolean };

  notifications: {
    supported: boolean;
    close(id: string): void;
    /** Replaces the notification with the same id. Fails if the system does not show it. */
    show(o: {
      id: string;
      title: string;
      body: string;
      /** The path of a picture. */
      icon?: string;
      /** Stays until the user reacts. */
      persistent?: boolean;
      onClick(): void;
    }): Promise<void>;
  };
  power: {
    /** Keeps the computer awake, or lets it sleep again. Fails if the system refuses. */
    preventSuspend(on: boolean): Promise<void>;
    preventing: boolean;
  };
  /** The icon beside the clock. `show` also changes it. */
  tray: { show(o: { icon: string; tooltip: string; items: MenuItem[]; onClick(): void }): void; remove(): void };
  /** Starts the program when the user logs in. */
  loginItem: {
    /** Whether this start was one. Only macOS knows: elsewhere the item's own arguments tell. */
    wasOpenedAtLogin: boolean;
    read(): Promise<LoginItem>;
    /** Changes nothing if the item is as wanted already. Fails if the system refuses. */
    write(item: { openAtLogin: boolean; args?: string[] }): Promise<void>;
  };

  /** Marks at the program's icon in the Dock or taskbar. A window of a browser has none of its own. */
  attention: {
    badge(text: string): void;
    /** Takes a small picture as SVG. */
    overlay(svg: string | null, text: string): void;
    flash(on: boolean): void;
  };
  microphone: {
    /** No page may record anything, unless it has a bridge and `mayRecord` allows it. Nobody gets the camera. */
    decide(mayRecord: (page: Page, mediaTypes: string[]) => boolean): void;
  };
}

export interface AppEvents {
  /** The user has started the program again. Raised once somebody listens, even if that is later. */
  secondInstance(argv: string[], cwd: string): void;
  quit(cancel: Cancel): void;
  allWindowsClosed(): void;
  activate(): void;
  resume(): void;
}

export interface WindowOptions {
  /** Without `url` and `html` the window shows the program's own page. */
  url?: string;
  html?: string;
  bounds: Rect;
  minimum?: Size;
  fixedSize?: boolean;
  title: string;
  icon?: string;
  background: string;
  /** The window needs no browser until it is shown. It is ready at once, without a page. */
  hidden?: boolean;
  /** May be ignored: `frameless` says whether the window has no system frame. */
  titleBar?: 'inset' | 'none' | 'overlay';
  bridge?: boolean;
  owner?: ShellWindow;
  /** Uses separate cookies and storage, which are deleted with the window. */
  profile?: 'fresh';
  /** Returns how to show an address that the page opens in a new window. Undefined leaves it to the system. */
  popup?(url: string): (Size & { title: string; mayNavigate(url: string): boolean }) | undefined;
}

export interface ShellWindow {
  page: Page;
  destroyed: boolean;
  frameless: boolean;
  bounds: Rect;
  /** The last known bounds while it was neither maximised nor minimised. */
  normalBounds: Rect;
  visible: boolean;
  minimised: boolean;
  maximised: boolean;
  fullScreen: boolean;
  focused: boolean;
  show(): void;
  hide(): void;
  restore(): void;
  minimise(): void;
  /** Also brings the window in front of other programs. */
  focus(): void;
  maximise(on: boolean): void;
  leaveFullScreen(): void;
  setBounds(bounds: Rect): void;
  setColours(colours: { bg: string; symbol: string; windowBg: string }): void;
  /** Opens the system menu of a frameless window. */
  menu(items: MenuItem[], x: number, y: number): void;
  close(): void;
  /** Closes the window without the event `close`. */
  destroy(): Promise<void>;
  on: On<WindowEvents>;
}

export interface WindowEvents {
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
}

export interface Page {
  url: string;
  loading: boolean;
  /** Never throws. The event is lost if the page is not listening. */
  send(channel: string, payload?: unknown): void;
  load(url: string): Promise<void>;
  reload(): void;
  devTools(): void;
  run(script: string): Promise<unknown>;
  capture(area?: Rect): Promise<Uint8Array>;
  view(frameName: string, o?: { guestScript?: string; partition?: string }): Promise<View>;
  /** Deletes what the sites in all windows have stored. */
  forgetSites(what: 'cookies' | 'cache'): Promise<void>;
  on: On<PageEvents>;
}

export interface PageEvents {
  loaded(): void;
  failed(code: number, text: string): void;
  ended(reason: string): void;
  navigating(e: { isMainFrame: boolean; isInPlace: boolean }): void;
}

/** A frame of a page that works like an embedded browser. */
export interface View {
  url: string;
  title: string;
  canGoBack: boolean;
  canGoForward: boolean;
  load(url: string): Promise<void>;
  reload(): void;
  stop(): void;
  /** Goes back for negative steps. */
  go(steps: number): void;
  zoom(factor: number): void;
  capture(): Promise<Uint8Array>;
  send(message: unknown): void;
  on: On<ViewEvents>;
}

export interface ViewEvents {
  started(): void;
  stopped(): void;
  failed(code: number): void;
  ready(): void;
  title(text: string): void;
  navigated(url: string, inPage: boolean): void;
  /** Whether the view can go back or forward may have changed. */
  history(): void;
  message(message: unknown): void;
}

/** The global `guestHost` in the guest script of a view. It is the script's only connection to the program. */
export interface GuestHost {
  /** Raises the view's event `message`. */
  send(message: unknown): void;
  /** The listener receives what is passed to the view's `send`. */
  listen(listener: (message: unknown) => void): void;
}

export interface Filter {
  name: string;
  extensions: string[];
}

export interface MenuItem {
  label?: string;
  type?: 'normal' | 'separator' | 'checkbox';
  enabled?: boolean;
  checked?: boolean;
  click?(): void;
}

export interface LoginItem {
  openAtLogin: boolean;
  /** On macOS: "enabled", "requires-approval" or "not-registered". */
  status?: string;
  /** On Windows, where the user can switch an item off without removing it. */
  executableWillLaunchAtLogin?: boolean;
  launchItems?: LaunchItem[];
}

export interface LaunchItem {
  name: string;
  path: string;
  args: string[];
  enabled: boolean;
  scope: string;
}

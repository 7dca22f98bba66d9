export type Off = () => void; // takes back what was registered
export type Size = { width: number; height: number };
export type Rect = Size & { x: number; y: number };
export type On<E> = <K extends keyof E>(event: K, listener: E[K]) => Off;
export type Cancel = () => void;

export interface Shell {
  app: {
    paths: Record<'appData' | 'userData' | 'temp' | 'downloads' | 'home' | 'app' | 'resources', string>;
    packaged: boolean;
    version: string;
    locale: string;
    ready: boolean;
    setUserData(path: string): void; // before lock()
    lock(): Promise<boolean>; // false: the holder has our arguments
    whenReady(): Promise<void>;
    quit(): void;
    exit(code: number): void;
    relaunch(executable?: string): void; // starts once this process has ended
    deepLinks(schemes: string[]): void; // registration with the system; does nothing yet
    on: On<{
      secondInstance(argv: string[], cwd: string): void;
      openUrl(url: string): void;
      quit(cancel: Cancel): void;
      allWindowsClosed(): void;
      activate(): void;
      resume(): void;
    }>;
  };
  windows: { create(options: WindowOptions): ShellWindow; all(): ShellWindow[] };
  handle(channel: string, handler: (event: { sender: Page }, ...args: any[]) => unknown): Off;
  scheme(name: string, answer: (request: Request) => Promise<Response>): Off;
  /** Sees the headers of every answer that a window gets from the program itself, and answers those to be sent. */
  responseHeaders(change: (url: string, headers: Record<string, string[]>) => Record<string, string[]>): Off;
  dialogs: {
    open(o: {
      owner?: ShellWindow;
      title?: string;
      kind: 'file' | 'files' | 'directory';
      filters?: Filter[];
      startPath?: string;
    }): Promise<string[]>; // empty: cancelled
    save(o: { owner?: ShellWindow; title?: string; path: string; filters?: Filter[] }): Promise<string | undefined>;
    message(o: {
      owner?: ShellWindow;
      type: string;
      title: string;
      message: string;
      buttons: string[];
    }): Promise<{ response: number; checkboxChecked: boolean }>;
    error(title: string, text: string): Promise<void>; // on a page of its own, else in the terminal
  };
  clipboard: { text(text: string): Promise<void>; image(bytes: Uint8Array): Promise<void> };
  desktop: {
    openExternal(url: string): Promise<void>;
    openPath(path: string): Promise<string>; // '' or what went wrong
    reveal(path: string): Promise<void>;
    icon(path: string): Promise<Uint8Array | undefined>;
  };
  net: {
    fetch(url: string, init?: RequestInit): Promise<Response>; // follows the proxy mode
    setProxyMode(mode: 'system' | 'direct'): void;
    resolveProxy(url: string): Promise<string>;
  };
  secrets: { masterKey(): Promise<Uint8Array | null> }; // 32 bytes, asked before the database opens
  screen: { workAreas(): Rect[]; dark: boolean };
  // Types now, real ones with their Parts. Until then they do nothing.
  tray: { show(o: { icon: string; tooltip: string; items: MenuItem[]; onClick(): void }): void; remove(): void };
  notifications: {
    supported: boolean;
    close(id: string): void;
    show(o: { id: string; title: string; body: string; icon?: string; persistent?: boolean; onClick(): void }): void;
  };
  attention: {
    badge(text: string): void;
    overlay(png: Uint8Array | null, text: string): void;
    flash(on: boolean): void;
  };
  loginItem: { read(args?: string[]): LoginItem; write(item: LoginItemChange): void };
  power: { preventSuspend(on: boolean): void; preventing: boolean };
  microphone: { allow(): Promise<boolean> }; // for the main window's page alone
}
export interface WindowOptions {
  url?: string;
  html?: string; // neither: the start page; later a development server
  bounds: Rect;
  minimum?: Size;
  fixedSize?: boolean;
  title: string;
  icon?: string;
  background: string;
  hidden?: boolean;
  titleBar?: 'inset' | 'none' | 'overlay'; // a wish: `frameless` tells whether it was granted
  bridge?: boolean;
  owner?: ShellWindow;
  profile?: 'fresh'; // fresh: own cookies and storage, gone with it
  popup?(url: string): (Size & { title: string; mayNavigate(url: string): boolean }) | undefined;
}
export interface ShellWindow {
  page: Page;
  destroyed: boolean;
  frameless: boolean;
  bounds: Rect;
  normalBounds: Rect; // last known, read at once
  visible: boolean;
  minimised: boolean;
  maximised: boolean;
  fullScreen: boolean;
  focused: boolean;
  show(): void;
  hide(): void;
  restore(): void;
  minimise(): void;
  focus(): void; // in front of other programs too
  maximise(on: boolean): void;
  leaveFullScreen(): void;
  setBounds(bounds: Rect): void;
  setColours(colours: { bg: string; symbol: string; windowBg: string }): void;
  menu(items: MenuItem[], x: number, y: number): void; // the system menu of a frameless window
  close(): void;
  destroy(): Promise<void>; // destroy raises no close
  on: On<{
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
  }>;
}
export interface Page {
  url: string;
  loading: boolean;
  send(channel: string, payload?: unknown): void; // never throws; dropped while nobody listens
  load(url: string): Promise<void>;
  reload(): void;
  devTools(): void;
  run(script: string): Promise<unknown>;
  capture(area?: Rect): Promise<Uint8Array>;
  view(frameName: string, o?: { guestScript?: string; partition?: string }): Promise<View>;
  on: On<{
    loaded(): void;
    failed(code: number, text: string): void;
    ended(reason: string): void;
    navigating(e: { isMainFrame: boolean; isInPlace: boolean }): void;
  }>;
}
export interface View {
  // a frame of a page as an embedded browser
  url: string;
  title: string;
  load(url: string): Promise<void>;
  reload(): void;
  stop(): void;
  zoom(factor: number): void;
  capture(): Promise<Uint8Array>;
  send(message: unknown): void;
  on: On<{
    started(): void;
    stopped(): void;
    failed(code: number): void;
    ready(): void;
    title(text: string): void;
    navigated(url: string, inPage: boolean): void;
    message(message: unknown): void;
  }>;
}

/** What the guest script of a view finds as the global `guestHost`: its only way to the program. */
export interface GuestHost {
  send(message: unknown): void; // arrives as the view's event `message`
  listen(listener: (message: unknown) => void): void; // hears what the view's `send` was given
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
}

export interface LoginItemChange {
  openAtLogin: boolean;
  openAsHidden?: boolean;
  args?: string[];
}

import { spawn } from 'node:child_process';
import { rm } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import puppeteer, {
  type CDPSession,
  CDPSessionEvent,
  type Protocol,
  type Browser as PuppeteerBrowser,
  type Target,
} from 'puppeteer-core';
import type { Rect } from '../types';
import { findBrowsers, HOW_TO_GET_A_BROWSER, profileFolder } from './executables';
import { freeProfile } from './leftover';
import { type Scheme, writePreferences } from './preferences';

/** A page without an address after this time has lost its load. */
const LOST_MS = 500;

export interface BrowserSettings {
  userData: string;
  /** Name of the folder for cookies and storage. */
  profile: string;
  /** Whether to delete the profile when the browser ends. */
  passing: boolean;
  resolverRule: string | undefined;
  /** Whether to ignore all proxies. */
  direct: boolean;
  scheme: Scheme;
}

export interface BrowserPage {
  session: CDPSession;
  /** Resolved when the page is closed, for whatever reason. */
  gone: Promise<void>;
}

/** The browser process for the windows of one profile. It ends with its last window. */
export class Browser {
  private puppeteer: PuppeteerBrowser;
  /** Addresses of windows that are being opened. */
  private expected = new Set<string>();
  private pages = new Set<CDPSession>();
  /** Ids of our pages whose first load was stopped. They are announced late, under another address. */
  private recovered = new Set<string>();
  /** Whether it is ending, so that no window can be added. */
  closing = false;
  /** Resolved when the browser has ended: true after a crash or a kill. */
  readonly ended: Promise<boolean>;
  readonly scheme: Scheme;

  static async start(settings: BrowserSettings, url: string, bounds: Rect): Promise<Browser> {
    if (!hasDisplay()) {
      throw new Error('There is no display for the window. Set DISPLAY, or start the program in a desktop session.');
    }
    const executables = await findBrowsers();
    const failures: string[] = [];
    for (const executable of executables) {
      try {
        const browser = new Browser(await launch(executable, settings, url, bounds), settings, executable);
        browser.expected.add(url);
        return browser;
      } catch (error) {
        failures.push(`${executable}: ${(error as Error).message.split('\n')[0]}`);
      }
    }
    if (!failures.length) throw new Error(`No Chromium or Chrome was found. ${HOW_TO_GET_A_BROWSER}`);
    throw new Error(
      `The browser that shows the window did not start.\n${failures.join('\n')}\n${HOW_TO_GET_A_BROWSER}`,
    );
  }

  private constructor(
    browser: PuppeteerBrowser,
    settings: BrowserSettings,
    private readonly executable: string,
  ) {
    this.puppeteer = browser;
    this.scheme = settings.scheme;
    const child = browser.process()!;
    this.ended = new Promise(resolve => {
      const end = () => {
        resolve(child.exitCode !== 0);
        if (!settings.passing) return;
        const folder = profileFolder(executable, settings.userData, settings.profile);
        rm(folder, { recursive: true, force: true, maxRetries: 5 }).catch(error => {
          console.warn(`[Shell] A passing browser profile stays behind: ${error.message}`);
        });
      };
      if (child.exitCode !== null || child.signalCode !== null) end();
      else child.once('exit', end);
    });
    browser.on('targetcreated', target => this.closeStranger(target));
  }

  /** Finds the page by its address. No other window was opened with it. */
  async page(url: string): Promise<BrowserPage> {
    const search = new AbortController();
    const { signal } = search;
    const session = await Promise.race([
      this.puppeteer
        .waitForTarget(target => target.url() === url, { timeout: 15_000, signal })
        .then(target => target.createCDPSession()),
      this.recover(signal),
    ]).finally(() => search.abort());
    this.expected.delete(url);
    this.pages.add(session);
    const gone = new Promise<void>(resolve => {
      session.connection()?.on(CDPSessionEvent.SessionDetached, other => {
        if (other === session) resolve();
      });
      this.puppeteer.once('disconnected', () => resolve());
    });
    gone.then(() => {
      this.pages.delete(session);
      if (this.pages.size === 0) this.close();
    });
    return { session, gone };
  }

  /** Opens another window. */
  async openWindow(url: string, bounds: Rect): Promise<void> {
    this.expected.add(url);
    const args = windowArguments(url, bounds);
    if (!isHeadless()) {
      // A second launch passes the request to the running browser. Windows opened in any other way have tabs and an
      // address bar.
      const profile = this.puppeteer.process()!.spawnargs.find(arg => arg.startsWith('--user-data-dir='))!;
      const messenger = spawn(this.executable, [profile, ...args, ...safetyArguments(undefined)], { stdio: 'ignore' });
      messenger.unref();
      // If that browser ends right now, the second launch would become a browser of its own that nobody controls.
      this.ended.then(() => messenger.kill());
      return;
    }
    const root = await this.puppeteer.target().createCDPSession();
    const { x: left, y: top, width, height } = bounds;
    await root.send('Target.createTarget', { url, newWindow: true, left, top, width, height });
    await root.detach();
  }

  async close(): Promise<void> {
    this.closing = true;
    await this.puppeteer.close().catch(() => undefined);
    await this.ended;
  }

  /**
   * If the user stops the very first load, the page has no address by which it could be found. Connects to it, so that
   * the window can load its own page there.
   */
  private async recover(signal: AbortSignal): Promise<CDPSession> {
    for (;;) {
      await wait(LOST_MS, undefined, { signal });
      const session = await this.connectToLostPage().catch(() => undefined);
      if (session) return session;
    }
  }

  private async connectToLostPage(): Promise<CDPSession | undefined> {
    const root = await this.puppeteer.target().createCDPSession();
    const { targetInfos } = await root.send('Target.getTargets');
    const isLost = ({ type, url, targetId }: Protocol.Target.TargetInfo) =>
      type === 'page' && isBlank(url) && !this.recovered.has(targetId);
    const lost = targetInfos.find(isLost);
    if (!lost) return void (await root.detach());
    // Marked before we wait, since another window may be looking for its page, too.
    this.recovered.add(lost.targetId);
    try {
      return await root.connection()!.createSession(lost);
    } catch (error) {
      this.recovered.delete(lost.targetId);
      throw error;
    } finally {
      await root.detach();
    }
  }

  /** Closes pages that the shell has not opened, for example from the browser's menu. */
  private async closeStranger(target: Target): Promise<void> {
    if (target.type() !== 'page' || target.url().startsWith('devtools:')) return;
    // A page that we have opened may not have its address yet.
    const isAwaited = this.expected.has(target.url()) || (this.expected.size > 0 && isBlank(target.url()));
    if (isAwaited) return;
    const session = await target.createCDPSession().catch(() => undefined);
    const answer = await session?.send('Target.getTargetInfo').catch(() => undefined);
    if (answer && this.recovered.has(answer.targetInfo.targetId)) return void session?.detach().catch(() => undefined);
    await session?.send('Page.close').catch(() => undefined);
  }
}

export const isHeadless = () => process.env.CRUBELAI_HEADLESS === '1';

function hasDisplay(): boolean {
  return isHeadless() || process.platform !== 'linux' || !!(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}

const isBlank = (url: string) => url === '' || url === 'about:blank';

const windowArguments = (url: string, { x, y, width, height }: Rect) => [
  `--app=${url}`,
  `--window-position=${x},${y}`,
  `--window-size=${width},${height}`,
];

/** On Linux a new window has the background of the desktop's theme until the browser has drawn its first frame. */
function frameTheme(scheme: Scheme): Record<string, string> {
  if (process.platform !== 'linux' || scheme === 'system') return {};
  return { GTK_THEME: scheme === 'dark' ? 'Adwaita:dark' : 'Adwaita' };
}

function safetyArguments(resolverRule: string | undefined): string[] {
  const args: string[] = [];
  if (process.platform === 'linux' && process.getuid?.() === 0) args.push('--no-sandbox');
  if (resolverRule) args.push(`--host-resolver-rules=${resolverRule}`);
  // Hides the browser's warning about these flags. The terminal shows one.
  if (args.length) args.push('--test-type');
  return args;
}

function extraArguments(): string[] {
  try {
    const args = JSON.parse(process.env.CRUBELAI_BROWSER_ARGS ?? '[]');
    return Array.isArray(args) ? args.map(String) : [];
  } catch {
    throw new Error('CRUBELAI_BROWSER_ARGS must be a JSON list of texts.');
  }
}

async function launch(executable: string, settings: BrowserSettings, url: string, bounds: Rect) {
  const profile = profileFolder(executable, settings.userData, settings.profile);
  await freeProfile(profile);
  writePreferences(profile, settings.scheme);
  const safety = safetyArguments(settings.resolverRule);
  if (safety.includes('--no-sandbox')) {
    console.warn("[Shell] Running as root: the browser's sandbox is off. Start the program as a normal user.");
  }
  return puppeteer.launch({
    executablePath: executable,
    userDataDir: profile,
    headless: isHeadless(),
    pipe: true,
    defaultViewport: null,
    waitForInitialPage: false,
    env: { ...process.env, ...frameTheme(settings.scheme) },
    // With its signal handlers on, the browser would end before we have shut down.
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
    ignoreDefaultArgs: ['--enable-automation'],
    args: [
      ...windowArguments(url, bounds),
      ...safety,
      '--hide-crash-restore-bubble',
      '--remote-debugging-pipe',
      // An embedded page can't take the keyboard before the user has clicked into it.
      '--enable-features=BlockingFocusWithoutUserActivation',
      // In a frame, nobody can accept the certificate of a development server.
      '--allow-insecure-localhost',
      ...(settings.direct ? ['--no-proxy-server'] : []),
      ...extraArguments(),
    ],
  });
}

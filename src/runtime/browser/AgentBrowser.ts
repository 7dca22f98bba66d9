import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { isSameJson } from '@shared/json';
import type { CDPSession, Page } from 'playwright-core';
import { findBrowser, type LaunchedBrowser, launchBrowser } from './launch';
import { type BrowserConfig, NetworkRules } from './rules';
import { Tab } from './Tab';

/** The browser brings a new tab to the front a little after it has told of it. */
const MINIMISE_AFTER_MS = [0, 20, 20, 20, 40, 100, 300];

const GONE = 'The browser was closed meanwhile, so earlier tabs are gone.';

/** The browser in which agents look at pages and try them. All sessions share it, each with tabs of its own. */
export class AgentBrowser {
  private readonly folder: string;
  private config: BrowserConfig = {};
  private starting: Promise<LaunchedBrowser> | undefined;
  private running: LaunchedBrowser | undefined;
  private readonly tabs = new Map<string, Tab[]>();
  private ending: Promise<unknown> = Promise.resolve();
  /** Changes with each end, so that a browser which is still starting then does not count. */
  private era = 0;
  private isWatched = false;
  private lastTab = 0;
  /** Sessions whose tabs went with an earlier browser. */
  private readonly bereaved = new Set<string>();
  private opening: Promise<unknown> = Promise.resolve();

  constructor(home: string) {
    this.folder = join(home, 'browser');
  }

  /** Called with each new configuration. A browser that began by other rules ends at once. */
  follow(config: BrowserConfig = {}): void {
    if (isSameJson(config, this.config)) return;
    this.config = config;
    void this.close();
  }

  get mayEvaluate(): boolean {
    return this.config.evaluateEnabled !== false;
  }

  get rules(): NetworkRules {
    return new NetworkRules(this.config);
  }

  async status() {
    const executable = this.running?.executable ?? (await findBrowser().catch(() => null));
    const headless = this.running?.headless ?? this.config.headless === true;
    const tabs = [...this.tabs.values()].flat().map(({ id, page }) => ({ tab: id, url: page.url() }));
    return { profile: 'openclaw', running: !!this.running, headless, executable, tabs };
  }

  get isRunning(): boolean {
    return !!this.running;
  }

  start(): Promise<LaunchedBrowser> {
    this.starting ??= this.launch();
    return this.starting;
  }

  tabsOf(sessionKey: string): readonly Tab[] {
    return this.tabs.get(sessionKey) ?? [];
  }

  /** Called before each action, to leave the window to a user who has opened it. */
  async noticeUser(): Promise<void> {
    const [page] = this.running?.context.pages() ?? [];
    if (!page || this.running?.headless) return;
    const session = await page.context().newCDPSession(page);
    const { bounds } = await session.send('Browser.getWindowForTarget');
    this.isWatched = bounds.windowState !== 'minimized';
    await session.detach();
  }

  /** Returns a notice if the session's tabs are gone. */
  takeLoss(sessionKey: string): string | undefined {
    return this.bereaved.delete(sessionKey) ? GONE : undefined;
  }

  async openTab(sessionKey: string): Promise<Tab> {
    const browser = await this.start();
    // One at a time, to know which page belongs to whom.
    const opened = this.opening.then(() => newPage(browser));
    this.opening = opened.catch(() => undefined);
    return this.adopt(sessionKey, await opened);
  }

  async closeTab(sessionKey: string, tab: Tab): Promise<void> {
    await tab.page.close().catch(() => undefined);
    this.forget(sessionKey, tab);
  }

  endSession(sessionKey: string): void {
    this.bereaved.delete(sessionKey);
    for (const tab of this.tabsOf(sessionKey)) void this.closeTab(sessionKey, tab);
  }

  /** The next call starts another browser, once this one has left the profile. */
  close(): Promise<void> {
    const { starting } = this;
    this.starting = undefined;
    this.era += 1;
    if (this.running) this.ended(this.running);
    if (starting) {
      this.ending = Promise.all([this.ending, starting.then(browser => browser.close()).catch(() => undefined)]);
    }
    return this.ending.then(() => undefined);
  }

  /** Ends the browser and forgets its sign-ins. */
  async reset(): Promise<void> {
    await this.close();
    await rm(join(this.folder, 'openclaw'), { recursive: true, force: true, maxRetries: 5 });
  }

  private async launch(): Promise<LaunchedBrowser> {
    const { era } = this;
    await this.ending;
    try {
      const browser = await launchBrowser(join(this.folder, 'openclaw'), this.config, this.rules);
      if (era !== this.era) return browser;
      this.running = browser;
      browser.context.on('close', () => this.ended(browser));
      if (!browser.headless) {
        // A window that a page opens would take the keyboard from the user. Nobody hears of it earlier than this session.
        const session = await browser.context.browser()?.newBrowserCDPSession();
        session?.on('Target.targetCreated', ({ targetInfo: { type, targetId } }) => {
          if (type === 'page' && !this.isWatched) void minimise(session, targetId);
        });
        // Tells of the pages that are there already, too.
        await session?.send('Target.setDiscoverTargets', { discover: true });
      }
      return browser;
    } catch (error) {
      if (era === this.era) this.starting = undefined;
      throw error;
    }
  }

  private ended(browser: LaunchedBrowser): void {
    if (this.running !== browser) return;
    this.running = undefined;
    this.isWatched = false;
    this.starting = undefined;
    this.opening = Promise.resolve();
    for (const [sessionKey, tabs] of this.tabs) if (tabs.length) this.bereaved.add(sessionKey);
    this.tabs.clear();
  }

  private adopt(sessionKey: string, page: Page): Tab {
    const tab = new Tab(`t${++this.lastTab}`, page, this.rules, join(this.folder, 'downloads'));
    this.tabs.set(sessionKey, [...this.tabsOf(sessionKey), tab]);
    page.on('close', () => this.forget(sessionKey, tab));
    page.on('popup', popup => this.adopt(sessionKey, popup));
    return tab;
  }

  private forget(sessionKey: string, tab: Tab): void {
    const rest = this.tabsOf(sessionKey).filter(other => other !== tab);
    if (rest.length) this.tabs.set(sessionKey, rest);
    else this.tabs.delete(sessionKey);
  }
}

/** Opens a tab without bringing its window to the front. */
async function newPage({ context, headless }: LaunchedBrowser): Promise<Page> {
  const [first] = context.pages();
  if (headless || !first) return context.newPage();
  const session = await context.newCDPSession(first);
  try {
    const [page] = await Promise.all([
      context.waitForEvent('page'),
      session.send('Target.createTarget', { url: 'about:blank', background: true }),
    ]);
    return page;
  } finally {
    await session.detach().catch(() => undefined);
  }
}

/** While its window is minimised, nothing in it takes the keyboard from the user. */
async function minimise(session: CDPSession, targetId: string): Promise<void> {
  try {
    const { windowId } = await session.send('Browser.getWindowForTarget', { targetId });
    for (const delay of MINIMISE_AFTER_MS) {
      await sleep(delay);
      await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } });
    }
  } catch {
    // The page is gone already, or the window manager can't do it.
  }
}

import { randomUUID } from 'node:crypto';
import type { Rect } from '../types';
import { Browser, type BrowserPage, type BrowserSettings } from './browser';
import type { Scheme } from './preferences';

/** Runs one browser per profile. */
export class Browsers {
  private running = new Map<string, Promise<Browser>>();

  constructor(private readonly settings: () => Omit<BrowserSettings, 'profile' | 'passing' | 'scheme'>) {}

  /**
   * Opens a window with an address that no other window shows. A running browser chooses the position itself: then
   * `placed` is false. It also keeps its colours.
   */
  async open(
    profile: string,
    url: string,
    { bounds, scheme }: { bounds: Rect; scheme: Scheme },
  ): Promise<BrowserPage & { browser: Browser; placed: boolean }> {
    for (;;) {
      const running = this.running.get(profile);
      // No `await` before the start, because two windows may open at the same time.
      const browser = await (running?.catch(() => undefined) ?? this.start({ profile, scheme }, url, bounds));
      if (!browser) continue; // it did not start
      if (browser.closing) {
        await browser.ended; // it holds the profile until then
        continue;
      }
      if (running) await browser.openWindow(url, bounds);
      return { browser, placed: !running, ...(await browser.page(url)) };
    }
  }

  async closeAll(): Promise<void> {
    const browsers = await Promise.allSettled(this.running.values());
    await Promise.all(browsers.map(result => result.status === 'fulfilled' && result.value.close()));
  }

  private start(own: Pick<BrowserSettings, 'profile' | 'scheme'>, url: string, bounds: Rect): Promise<Browser> {
    const { profile } = own;
    const settings = { ...this.settings(), ...own, passing: profile !== MAIN_PROFILE };
    const starting = Browser.start(settings, url, bounds);
    const forget = () => {
      if (this.running.get(profile) === starting) this.running.delete(profile);
    };
    this.running.set(profile, starting);
    starting.then(browser => browser.ended.then(forget), forget);
    return starting;
  }
}

export const MAIN_PROFILE = 'profile';

export const drawProfile = () => `profile-${randomUUID()}`;

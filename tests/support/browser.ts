import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import puppeteer, { type Browser, type Locator, type Page } from 'puppeteer-core';
import { until } from './until';

/** For `CRUBELAI_BROWSER_ARGS`: opens the port through which a test looks into the window. */
export const OPEN_TO_TESTS = JSON.stringify(['--remote-debugging-port=0']);

/**
 * Connects to the browser that shows the windows of this user data directory. A window with a fresh profile has a browser
 * of its own.
 */
export function connectToBrowser(userData: string, profile = 'profile'): Promise<Browser> {
  const file = join(userData, 'shell', profile, 'DevToolsActivePort');
  const connect = async () => {
    // The file of an earlier browser leads nowhere.
    const [port, path] = readFileSync(file, 'utf8').split('\n');
    return puppeteer.connect({ browserWSEndpoint: `ws://127.0.0.1:${port}${path}`, defaultViewport: null });
  };
  return until(() => connect().catch(() => undefined), 'the browser');
}

/** The window's page, once it shows more than the empty start. */
export async function findWindowPage(browser: Browser): Promise<Page> {
  const isOurs = (url: string) => url.startsWith('http://workbench.localhost:') && !url.includes('/start?');
  const target = await browser.waitForTarget(target => target.type() === 'page' && isOurs(target.url()));
  const page = (await target.page())!;
  const locate = page.locator.bind(page) as (selector: string) => Locator<Element>;
  page.locator = ((selector: string) => locate(selector).filter(isUncovered)) as typeof page.locator;
  await page.evaluateOnNewDocument(tellTextChanges);
  await page.evaluate(tellTextChanges);
  return page;
}

/** While the engine starts, its notice covers the window and would take the clicks. */
const isUncovered = () => !document.querySelector('.splash');

/** Locators look again only when elements change, so a text that changes in its place has to change one as well. */
function tellTextChanges(): void {
  if (window !== top) return;
  const tell = () => document.head.toggleAttribute('data-text-changed');
  new MutationObserver(tell).observe(document, { characterData: true, subtree: true });
}

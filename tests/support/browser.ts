import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import puppeteer, { type Browser, Locator, type Page } from 'puppeteer-core';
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

/** While the engine starts, its notice covers the window. A user then sees nothing below, and would type in vain. */
const isUncovered = () => !document.querySelector('.splash');

for (const action of ['click', 'hover', 'fill'] as const) {
  const act: (...args: any[]) => Promise<void> = Locator.prototype[action];
  Locator.prototype[action] = function (this: Locator<Element>, ...args: unknown[]) {
    return act.apply(this.filter(isOnTop), args);
  };
}

/** Whatever lies on top of an element, such as a dialog that is still closing, would take the click from it. */
function isOnTop(element: Element): boolean {
  // The page has replaced it. The locator finds that out, and looks for its successor.
  if (!element.isConnected) return true;
  element.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' });
  const { x, y, width, height } = element.getBoundingClientRect();
  const root = element.getRootNode() as Document | ShadowRoot;
  return element.contains(root.elementFromPoint(x + width / 2, y + height / 2));
}

/** Locators look again only when elements change, so a text that changes in its place has to change one as well. */
function tellTextChanges(): void {
  if (window !== top) return;
  const tell = () => document.head.toggleAttribute('data-text-changed');
  new MutationObserver(tell).observe(document, { characterData: true, subtree: true });
}

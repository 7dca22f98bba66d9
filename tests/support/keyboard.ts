import type { Frame, Page } from 'puppeteer-core';
import { until } from './until';

/** What the focused element is called, for a user who cannot see it. */
export const focusedName = (page: Page): Promise<string> =>
  page.evaluate(() => {
    const element = document.activeElement as HTMLElement & { labels?: NodeListOf<HTMLLabelElement> };
    return (element.ariaLabel ?? element.labels?.[0]?.textContent ?? element.textContent ?? '').trim();
  });

/** Waits until the element with this name has the focus. */
export const hasFocus = (page: Page, name: string): Promise<unknown> =>
  until(async () => (await focusedName(page)) === name, `the focus on "${name}"`);

/** After a click in a frame. The window may take the focus for a moment, until it hears of the click. */
export const keepsFocus = (frame: Frame): Promise<unknown> =>
  until(async () => {
    if (!(await frame.evaluate(() => document.hasFocus()))) return false;
    await new Promise(resolve => setTimeout(resolve, 100));
    return frame.evaluate(() => document.hasFocus());
  }, 'the focus');

const ROUND = 60;
const PATIENCE_MS = 15_000;

/**
 * Goes from stop to stop as the user does, until an element whose name begins so has the focus. A dialog that closes, or
 * the notice of a starting engine, keeps the focus for a while, so one round may not be enough.
 */
export async function tabTo(page: Page, name: string): Promise<void> {
  const passed = new Set<string>();
  const end = performance.now() + PATIENCE_MS;
  for (let stops = 1; performance.now() < end; stops++) {
    const focused = await focusedName(page);
    if (focused.startsWith(name)) return;
    passed.add(focused.slice(0, 40));
    await page.keyboard.press('Tab');
    if (stops % ROUND === 0) await new Promise(resolve => setTimeout(resolve, 200));
  }
  throw new Error(`No way by Tab to "${name}", only to ${[...passed].join(', ')}.`);
}

/** Walks through a list by an arrow key. The page moves the focus a moment after the key, so each step waits for it. */
export async function arrowTo(page: Page, name: string, key: 'ArrowUp' | 'ArrowDown'): Promise<void> {
  let focused = await focusedName(page);
  while (focused !== name) {
    const before = focused;
    await page.keyboard.press(key);
    focused = await until(async () => {
      const now = await focusedName(page);
      return now !== before && now;
    }, `the step from "${before}"`);
  }
}

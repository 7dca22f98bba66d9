import type { Page } from 'puppeteer-core';
import { until } from './until';

/** What the focused element is called, for a user who cannot see it. */
export const focusedName = (page: Page): Promise<string> =>
  page.evaluate(() => {
    const element = document.activeElement as HTMLElement & { labels?: NodeListOf<HTMLLabelElement> };
    return (element.ariaLabel ?? element.labels?.[0]?.textContent ?? element.textContent ?? '').trim();
  });

/** Goes from stop to stop as the user does, until an element whose name begins so has the focus. */
export async function tabTo(page: Page, name: string): Promise<void> {
  const passed: string[] = [];
  for (let stops = 0; stops < 60; stops++) {
    const focused = await focusedName(page);
    if (focused.startsWith(name)) return;
    passed.push(focused.slice(0, 40));
    await page.keyboard.press('Tab');
  }
  throw new Error(`No way by Tab to "${name}", only to ${[...new Set(passed)].join(', ')}.`);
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

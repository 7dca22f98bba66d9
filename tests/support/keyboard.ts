import type { Page } from 'puppeteer-core';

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

import type { Page } from '@shell/types';

const MIN_RELOAD_INTERVAL_MS = 5000;

let lastReload = Number.NEGATIVE_INFINITY;
/** Pages whose reload came too soon. */
const waiting = new Set<Page>();

/**
 * Reloads a page, at most one in five seconds in the whole program: a page that keeps failing must not spin. One that
 * comes too soon is made up for, unless the page has loaded by then.
 */
export function scheduleReload(reason: string, page: Page) {
  const since = performance.now() - lastReload;
  if (since >= MIN_RELOAD_INTERVAL_MS) {
    lastReload = performance.now();
    console.warn(`Reloading window due to ${reason}`);
    page.reload();
    return;
  }
  console.warn(`Skipping reload (${reason}); last reload was ${Math.round(since)}ms ago.`);
  if (waiting.has(page)) return;
  waiting.add(page);
  const settle = () => {
    waiting.delete(page);
    clearTimeout(timer);
    off();
  };
  const off = page.on('loaded', settle);
  const timer = setTimeout(() => {
    settle();
    scheduleReload(reason, page);
  }, MIN_RELOAD_INTERVAL_MS - since);
  timer.unref();
}

import type { Page } from '@shell/types';

const MIN_RELOAD_INTERVAL_MS = 5000;

let lastReload = Number.NEGATIVE_INFINITY;
/** Pages that still have to be reloaded. */
const waiting = new Set<Page>();

/**
 * Reloads a page, but only one every five seconds, so that a page that keeps failing doesn't reload endlessly. Delayed
 * reloads are dropped if the page has loaded in the meantime.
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

import type { Page } from '@shell/types';

const MIN_RELOAD_INTERVAL_MS = 5000;

let lastReload = 0;

/** Reloads a page, at most one in five seconds in the whole program: a page that keeps failing must not spin. */
export function scheduleReload(reason: string, page: Page) {
  const since = Date.now() - lastReload;
  if (since < MIN_RELOAD_INTERVAL_MS) {
    console.warn(`Skipping reload (${reason}); last reload was ${since}ms ago.`);
    return;
  }
  lastReload = Date.now();
  console.warn(`Reloading window due to ${reason}`);
  page.reload();
}

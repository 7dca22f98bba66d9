import type { Main } from '@main/app/types';
import { preventSleep } from '@shared/app/bridge';

const PREVENT_SLEEP_KEY = 'prevent_sleep';

/** Keeps the computer awake if the user wants that, from each start on. */
export function registerSleepRequests({ shell, store, bridge, mainWindow }: Main): void {
  const { power } = shell;

  // Asked of the system, not of the store: it may have refused.
  bridge.handle(preventSleep.get, '', () => ({ enabled: power.preventing }));
  bridge.handle(preventSleep.set, 'Failed to set prevent sleep', async enabled => {
    if (typeof enabled !== 'boolean') throw new Error('Invalid parameter: enabled must be boolean');
    await power.preventSuspend(enabled);
    store.set(PREVENT_SLEEP_KEY, enabled);
  });

  if (store.get(PREVENT_SLEEP_KEY) !== true) return;
  // Reaching the system takes a moment that the window's first page needs.
  void mainWindow.ready
    .then(() => power.preventSuspend(true))
    .catch(error => console.warn('[Main] the computer could not be kept awake:', error));
}

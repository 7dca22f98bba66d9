/*
 * Keeps one store for the whole process in two module variables. `opening` is the promise that
 * calls to `initStore` share, and `opened` is set when it succeeds, so that `getStore` can answer
 * without waiting.
 */
import { withTimeLimit } from '@shared/withTimeLimit';
import type { Shell } from '@shell/types';
import type { Protector } from './protector';
import { SqliteStore } from './sqliteStore';

const OPENING_TIMEOUT_MS = 15_000;

let opening: Promise<SqliteStore> | undefined;
let opened: SqliteStore | undefined;

/** Opens the store once. After a failure, every later call returns the same error. */
export function initStore(app: Pick<Shell['app'], 'ready' | 'paths'>, protector: Protector): Promise<SqliteStore> {
  if (opening) return opening;
  // Returned without being kept in `opening`, so a call that came too early can be repeated.
  if (!app.ready) return Promise.reject(new Error('Store accessed before app is ready.'));
  // Assigned before anything is awaited, so simultaneous calls share one opening.
  opening = withTimeLimit(
    SqliteStore.create(app.paths.userData, protector, app.paths.app),
    OPENING_TIMEOUT_MS,
    'Store initialization timed out after 15s',
  ).then(store => {
    opened = store;
    return store;
  });
  return opening;
}

/** The opened store. */
export function getStore(): SqliteStore {
  if (!opened) throw new Error('Store is not initialized: call initStore first.');
  return opened;
}

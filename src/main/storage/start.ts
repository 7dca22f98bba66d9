/*
 * Connects stored values to the rest of the program: it registers the request handlers first, then
 * ties the periodic snapshot loop to a setting. The loop is handed over as two callbacks, and the
 * same `stop` goes both to `onStop` and to the follower of the setting.
 */
import type { Main } from '@main/app/types';
import { DataMigration } from './migration/dataMigration';
import { registerStoreRequests } from './requests';
import type { AppSettings, Settings } from './settings';

/** Handles requests for stored values, and creates snapshots while they are switched on. */
export function startStorage({ shell, store, settings, bridge, onStop }: Main): DataMigration {
  registerStoreRequests(bridge, store, settings);
  const migration = new DataMigration(shell.app.paths);
  const { snapshots } = migration;
  const stop = () => snapshots.stopPeriodicBackupLoop();
  onStop('snapshots', stop);
  onStop('snapshots', () => migration.dispose());
  // The loop gets a callback that asks the store for its database, not a database fetched here.
  followSnapshotSetting(settings, { start: () => snapshots.startPeriodicBackupLoop(() => store.getDatabase()), stop });
  return migration;
}

export function followSnapshotSetting(
  settings: Settings,
  snapshots: { start(): Promise<unknown>; stop(): unknown },
): void {
  // An absent setting counts as off, as does anything else but `true`.
  const wantsSnapshots = (config: AppSettings) => config.sqliteAutoBackupEnabled === true;
  const apply = (isWanted: boolean) => {
    if (!isWanted) snapshots.stop();
    else
      snapshots.start().catch(error => console.error('[SqliteBackup] Failed to enable periodic backup loop:', error));
  };
  // Handles only the state at startup. If snapshots are not wanted there is nothing to stop yet,
  // so `stop` is left to later changes.
  if (wantsSnapshots(settings.get())) apply(true);
  settings.follow(wantsSnapshots, apply);
}

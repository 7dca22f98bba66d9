import type { Main } from '@main/app/types';
import { registerStoreRequests } from './requests';
import type { AppSettings, Settings } from './settings';
import { SqliteBackupManager } from './snapshots/sqliteBackupManager';

/** Handles requests for stored values, and creates snapshots while they are switched on. */
export function startStorage({ shell, store, settings, bridge, onStop }: Main): void {
  registerStoreRequests(bridge, store, settings);
  const snapshots = new SqliteBackupManager(shell.app.paths.userData);
  const stop = () => snapshots.stopPeriodicBackupLoop();
  onStop('snapshots', stop);
  followSnapshotSetting(settings, { start: () => snapshots.startPeriodicBackupLoop(() => store.getDatabase()), stop });
}

export function followSnapshotSetting(
  settings: Settings,
  snapshots: { start(): Promise<unknown>; stop(): unknown },
): void {
  const wantsSnapshots = (config: AppSettings) => config.sqliteAutoBackupEnabled === true;
  const apply = (isWanted: boolean) => {
    if (!isWanted) snapshots.stop();
    else
      snapshots.start().catch(error => console.error('[SqliteBackup] Failed to enable periodic backup loop:', error));
  };
  if (wantsSnapshots(settings.get())) apply(true);
  settings.follow(wantsSnapshots, apply);
}

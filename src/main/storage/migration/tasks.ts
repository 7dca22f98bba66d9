import { inspectSnapshot } from '../snapshots/inspectSnapshot';
import { assertDataMigrationSqliteSnapshotMatchesLiveSync } from './comparisons';
import { createMigrationArchiveSync } from './createArchive';
import { inspectMigrationArchiveSync } from './inspectArchive';
import { performDataMigrationRestoreSync, settleRestoresSync } from './restore/restore';
import { findRoom } from './temporary';

/** Work that reads or writes all of the user's data, which would hold up the main process. */
export const tasks = {
  inspectSnapshot,
  compareSnapshot: assertDataMigrationSqliteSnapshotMatchesLiveSync,
  createArchive: createMigrationArchiveSync,
  inspectArchive(archivePath: string, userDataPath: string) {
    findRoom(inspectMigrationArchiveSync(archivePath), [userDataPath]);
  },
  restore: performDataMigrationRestoreSync,
  settleRestores: settleRestoresSync,
};

export type Tasks = typeof tasks;

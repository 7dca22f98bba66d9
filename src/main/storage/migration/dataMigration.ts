import fs from 'node:fs';
import path from 'node:path';
import { APP_NAME } from '@main/ground/constants';
import { TaskThread } from '@main/ground/taskThread';
import type { DataMigrationRestoreResult } from '@shared/app/dataMigration';
import type { Shell } from '@shell/types';
import { SqliteBackupManager } from '../snapshots/sqliteBackupManager';
import type { SqliteStore } from '../sqliteStore';
import type { WrittenArchive } from './createArchive';
import { hasUnsettledRestore } from './restore/places';
import { consumeLastRestoreResultSync } from './restore/result';
import type { Tasks } from './tasks';
import { removeTemporaryFiles } from './temporary';

/** Puts all of the user's data into one file, and back. The work is done by a thread. */
export class DataMigration {
  readonly snapshots: SqliteBackupManager;
  private readonly thread: TaskThread<Tasks>;
  private readonly userDataPath: string;
  private readonly rollbackRootPath: string;

  constructor(paths: Shell['app']['paths']) {
    // Users move the directory to another disk and leave a link, which would not be followed.
    this.userDataPath = fs.realpathSync(paths.userData);
    this.rollbackRootPath = path.join(paths.appData, `${APP_NAME}-migration-rollbacks`);
    this.thread = new TaskThread(path.join(paths.app, 'dist', 'migrationWorker.cjs'));
    this.snapshots = new SqliteBackupManager(this.userDataPath, file => this.thread.run('inspectSnapshot', [file]));
  }

  async backUp(store: SqliteStore, outputPath: string): Promise<WrittenArchive> {
    const { fileName } = await this.snapshots.createBackup({ db: store.getDatabase(), trigger: 'manual' });
    const sqliteSnapshotPath = path.join(this.snapshots.getPaths().snapshotsDir, fileName);
    try {
      await this.thread.run('compareSnapshot', [store.getDbPath(), sqliteSnapshotPath]);
      return await this.thread.run('createArchive', [
        { userDataPath: this.userDataPath, outputPath, sqliteSnapshotPath },
      ]);
    } catch (error) {
      // The thread can't remove them itself if the program ends in the middle.
      removeTemporaryFiles([path.dirname(outputPath), path.dirname(this.userDataPath)], { ownToo: true });
      throw error;
    }
  }

  /** Throws if the archive is not a sound backup, or too large for the disk. */
  async inspect(archivePath: string): Promise<void> {
    await this.thread.run('inspectArchive', [archivePath, this.userDataPath]);
  }

  /** Nothing else may use the user's data meanwhile. Never fails: the result says how it ended. */
  restore(archivePath: string): Promise<DataMigrationRestoreResult> {
    const { userDataPath, rollbackRootPath } = this;
    return this.thread.run('restore', [{ userDataPath, rollbackRootPath, archivePath }]);
  }

  /** Returns the result once. */
  consumeLastRestoreResult(): DataMigrationRestoreResult | undefined {
    return consumeLastRestoreResultSync(this.userDataPath);
  }

  /** Completes or undoes a restore whose process was ended. */
  settleRestores(): Promise<void> {
    const { userDataPath, rollbackRootPath } = this;
    return this.thread.run('settleRestores', [{ userDataPath, rollbackRootPath }]);
  }

  dispose(): Promise<void> {
    return this.thread.dispose();
  }
}

/** Called before anything reads the user's data. */
export async function settleRestores(paths: Shell['app']['paths']): Promise<void> {
  if (!hasUnsettledRestore(paths.userData)) return;
  const migration = new DataMigration(paths);
  await migration.settleRestores().finally(() => migration.dispose());
}

/*
 * Copies the live SQLite database into a snapshot file and puts that copy back when the database
 * is damaged. A backup goes into a private draft, is inspected, takes the place of the published
 * file and is then recorded in the manifest. A restore moves the damaged files to quarantine, then
 * tries the manifest's records in order until a copy passes `integrity_check`. The periodic loop
 * reads the same manifest to decide whether a backup is due. Connections to the database must be
 * closed before a restore, because its files are renamed and replaced.
 */
import { randomUUID } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { blockThread } from '@main/ground/blockThread';
import { errorText } from '@shared/errorText';
import Database from 'better-sqlite3';
import { inspectSnapshot, type SnapshotContent } from './inspectSnapshot';
import {
  readManifest,
  type SqliteBackupManifest,
  type SqliteBackupTrigger,
  type SqliteSnapshotRecord,
  writeManifest,
} from './manifest';
import { buildSqliteBackupPaths, formatTimestampForLocalPath, SQLITE_BACKUP_FILE_NAME } from './paths';
import { publishBackupFile, resolveBackupRestorePath } from './publish';
import { companionFiles, databaseFiles, restrictToOwner, runCheck, SQLITE_BACKUP_HEALTH_OK } from './sqliteFile';

/**
 * Three days in milliseconds, used both as the age at which a snapshot is due for replacement and
 * as the timer's delay. Node replaces timer delays above 2,147,483,647 by one millisecond, so this
 * can't grow past about 24 days.
 */
const SQLITE_BACKUP_INTERVAL_MS = 259_200_000;
const SQLITE_BACKUP_ALWAYS_ON_STARTUP_ENV = 'CRUBELAI_SQLITE_BACKUP_ALWAYS_ON_STARTUP';
const SQLITE_BACKUP_PROGRESS_PAGE_RATE = 100;

type DatabaseHealth = { ok: true } | { ok: false; reason: string };

/** Creates snapshots of the main database, and restores the latest valid one. */
export class SqliteBackupManager {
  private timer: NodeJS.Timeout | undefined;

  /** `inspect` can be done by a thread, because it takes a while for a large database. */
  constructor(
    private readonly userDataPath: string,
    private readonly inspect: (snapshot: string) => SnapshotContent | Promise<SnapshotContent> = inspectSnapshot,
  ) {}

  getPaths() {
    return buildSqliteBackupPaths(this.userDataPath);
  }

  readManifest(): SqliteBackupManifest {
    return readManifest(this.getPaths());
  }

  /**
   * Turns each outcome into a value, so that a check that throws on a badly damaged file also
   * counts as unhealthy.
   */
  verifyDatabaseHealth(db: Database.Database): DatabaseHealth {
    try {
      const answer = runCheck(db, 'quick_check');
      if (answer === SQLITE_BACKUP_HEALTH_OK) return { ok: true };
      return { ok: false, reason: answer || 'quick_check returned an empty result' };
    } catch (error) {
      return { ok: false, reason: errorText(error, 'quick_check failed') };
    }
  }

  async createBackup({ db, trigger }: { db: Database.Database; trigger: SqliteBackupTrigger }) {
    const { snapshotsDir } = this.getPaths();
    const id = randomUUID();
    const draft = path.join(snapshotsDir, `.tmp-${id}.sqlite`);
    const published = path.join(snapshotsDir, SQLITE_BACKUP_FILE_NAME);
    const createdAt = Date.now();
    try {
      fs.mkdirSync(snapshotsDir, { recursive: true });
      console.info(`[SqliteBackup] Starting ${trigger} backup to ${SQLITE_BACKUP_FILE_NAME}`);
      // Must come before the copying: the draft then exists with owner-only rights when SQLite
      // starts to fill it.
      restrictToOwner(draft);
      await db.backup(draft, { progress: createProgress(draft) });
      // An exception here leaves the published snapshot as it was, because the draft has not taken
      // its place yet.
      const content = await this.inspect(draft);
      await publishBackupFile(draft, published);
      const record: SqliteSnapshotRecord = {
        id,
        fileName: SQLITE_BACKUP_FILE_NAME,
        createdAt,
        trigger,
        sizeBytes: fs.statSync(published).size,
        quickCheck: SQLITE_BACKUP_HEALTH_OK,
        ...content,
        restoreTested: false,
      };
      const { snapshots } = writeManifest(this.getPaths(), [record]);
      console.info(`[SqliteBackup] Completed ${trigger} backup with ${snapshots.length} retained snapshot(s)`);
      return record;
    } catch (error) {
      // Removes the draft and its companions, if they exist. A snapshot that was published before
      // the failure stays.
      for (const file of databaseFiles(draft)) fs.rmSync(file, { force: true });
      console.error('[SqliteBackup] Backup creation failed:', error);
      throw error;
    }
  }

  /**
   * Returns whether there was a valid snapshot. Without one, the damaged files are moved away all the same, and the next
   * start creates a new database.
   */
  restoreLatestBackup(databasePath: string): boolean {
    const { snapshotsDir, quarantineDir } = this.getPaths();
    const quarantine = path.join(quarantineDir, formatTimestampForLocalPath(Date.now()));
    // Done before a snapshot is looked for, so the damaged files are kept even if the copying
    // below fails.
    this.quarantineDatabaseFiles(databasePath, quarantine);

    for (const { fileName } of this.readManifest().snapshots) {
      const snapshot = resolveBackupRestorePath(path.join(snapshotsDir, fileName));
      if (!snapshot) continue;
      try {
        putInPlace(snapshot, databasePath);
      } catch (error) {
        console.warn(`[SqliteBackup] Failed to restore snapshot ${fileName}:`, error);
        // A half-copied or damaged snapshot must not stay at the main path, where the next start
        // would open it.
        for (const file of databaseFiles(databasePath)) fs.rmSync(file, { force: true });
        continue;
      }
      this.noteRestore(fileName, quarantine);
      console.info(`[SqliteBackup] Restored database from snapshot ${fileName}`);
      return true;
    }

    return false;
  }

  private quarantineDatabaseFiles(databasePath: string, targetDir: string): void {
    fs.mkdirSync(targetDir, { recursive: true });
    // The `-wal` file goes along, because it can hold committed changes that the main file lacks.
    for (const file of databaseFiles(databasePath)) {
      if (fs.existsSync(file)) fs.renameSync(file, path.join(targetDir, path.basename(file)));
    }
  }

  private markSnapshotAsRestoreTested(fileName: string): void {
    const snapshots = this.readManifest().snapshots.map(record =>
      record.fileName === fileName ? { ...record, restoreTested: true } : record,
    );
    writeManifest(this.getPaths(), snapshots);
  }

  shouldCreatePeriodicBackup(now = Date.now()): boolean {
    if (isForced(process.env[SQLITE_BACKUP_ALWAYS_ON_STARTUP_ENV])) {
      console.info(`[SqliteBackup] Forced startup backup is enabled via ${SQLITE_BACKUP_ALWAYS_ON_STARTUP_ENV}`);
      return true;
    }
    const latest = this.readManifest().snapshots[0];
    if (!latest) return true;
    if (!resolveBackupRestorePath(path.join(this.getPaths().snapshotsDir, latest.fileName))) {
      console.warn('[SqliteBackup] Backup file is missing; scheduling a replacement backup');
      return true;
    }
    // A two-day-old snapshot gives 172,800,000 and is recent enough. At exactly 259,200,000 a new
    // one is due.
    const age = now - latest.createdAt;
    // Ignore snapshots from the future, taken while the clock was wrong. They would prevent new ones.
    return !(age >= 0 && age < SQLITE_BACKUP_INTERVAL_MS);
  }

  async startPeriodicBackupLoop(getDb: () => Database.Database): Promise<void> {
    // A failure here rejects the call before a timer is set, whereas failures of later rounds are
    // logged and the timer goes on.
    await this.backUpWhenDue(getDb);
    // Ends an earlier loop, so that a second call doesn't leave two timers running.
    this.stopPeriodicBackupLoop();
    this.timer = setInterval(() => {
      this.backUpWhenDue(getDb).catch(error => console.error('[SqliteBackup] Periodic backup failed:', error));
    }, SQLITE_BACKUP_INTERVAL_MS);
    this.timer.unref();
  }

  stopPeriodicBackupLoop(): void {
    clearInterval(this.timer);
    this.timer = undefined;
  }

  private async backUpWhenDue(getDb: () => Database.Database): Promise<void> {
    if (this.shouldCreatePeriodicBackup()) await this.createBackup({ db: getDb(), trigger: 'periodic' });
  }

  // Errors are ignored here, because the restore itself has succeeded.
  private noteRestore(fileName: string, quarantine: string): void {
    try {
      this.markSnapshotAsRestoreTested(fileName);
      const context = { restoredSnapshot: fileName, restoredAt: Date.now() };
      fs.writeFileSync(path.join(quarantine, 'restore-context.json'), JSON.stringify(context, null, 2));
    } catch (error) {
      console.warn(`[SqliteBackup] Could not note the restore of snapshot ${fileName}:`, error);
    }
  }
}

/** The last pages are copied once the others are on the disk. Otherwise, SQLite would wait for all of them at the end. */
function createProgress(draft: string) {
  let flush: 'due' | 'running' | 'done' = 'due';
  return ({ totalPages, remainingPages }: Database.BackupMetadata): number => {
    if (flush === 'running') {
      // The library asks again at once, which would keep a core busy. Nobody notices a millisecond.
      blockThread(1);
      return 0;
    }
    const copied = Math.max(0, totalPages - remainingPages);
    console.debug(
      `[SqliteBackup] Backup progress: transferred ${copied}/${totalPages} pages, ${remainingPages} remaining`,
    );
    // With 250 pages, 150 remaining lead to another step of 100. At 50 remaining, the flush
    // starts, and 0 pauses the copying until it is done.
    if (flush === 'done' || remainingPages > SQLITE_BACKUP_PROGRESS_PAGE_RATE) return SQLITE_BACKUP_PROGRESS_PAGE_RATE;
    flush = 'running';
    flushFile(draft)
      // A disk that can't be written fails the last step too, with a better reason.
      .catch(() => {})
      .finally(() => {
        // Also reached after a failed flush. Otherwise, the copying would stay paused forever.
        flush = 'done';
      });
    return 0;
  };
}

async function flushFile(file: string): Promise<void> {
  // `r+` allows writing, which some systems require for a flush, without emptying the file as `w`
  // would.
  const handle = await fs.promises.open(file, 'r+');
  await handle.sync().finally(() => handle.close());
}

function putInPlace(snapshot: string, databasePath: string): void {
  fs.mkdirSync(path.dirname(databasePath), { recursive: true });
  fs.copyFileSync(snapshot, databasePath);
  // SQLite could apply a leftover `-wal` file to the restored database and damage it.
  for (const companion of companionFiles(databasePath)) fs.rmSync(companion, { force: true });
  restrictToOwner(databasePath);
  const db = new Database(databasePath);
  try {
    // More thorough than the `quick_check` of a running database: it also compares the indexes
    // with their tables.
    const answer = runCheck(db, 'integrity_check');
    if (answer !== SQLITE_BACKUP_HEALTH_OK) throw new Error(`integrity_check failed: ${answer}`);
  } finally {
    db.close();
  }
}

/**
 * Ignores case and outer spaces: ` TRUE ` counts as on, while `yes`, `0` and an unset variable
 * count as off.
 */
function isForced(setting: string | undefined): boolean {
  return ['1', 'true'].includes((setting ?? '').trim().toLowerCase());
}

import fs from 'node:fs';
import path from 'node:path';
import type Database from 'better-sqlite3';
import { buildSqliteBackupPaths, getSqliteMainDbPath } from './paths';
import { SqliteBackupManager } from './sqliteBackupManager';
import { openDatabase, restrictToOwner } from './sqliteFile';

const CORRUPTION_CODES = ['SQLITE_CORRUPT', 'SQLITE_NOTADB'];
const CORRUPTION_TEXTS = ['database disk image is malformed', 'file is not a database', 'malformed'];

function isRecoverableSqliteStartupError(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  if (CORRUPTION_CODES.includes((error as { code?: string }).code ?? '')) return true;
  const message = error.message.toLowerCase();
  return CORRUPTION_TEXTS.some(text => message.includes(text));
}

/** Opens the main database. A damaged file is moved to quarantine and replaced by the latest snapshot. */
export function openSqliteDatabaseWithRecovery(
  userDataPath: string,
  databasePath = getSqliteMainDbPath(userDataPath),
): Database.Database {
  restrictSnapshots(userDataPath);
  try {
    return openDatabase(databasePath);
  } catch (error) {
    return reopenFromSnapshot(error, userDataPath, databasePath);
  }
}

/**
 * Called when the database can't be read during the start. Opens the latest snapshot, or throws the error if there is
 * none.
 */
export function reopenFromSnapshot(error: unknown, userDataPath: string, databasePath: string): Database.Database {
  if (!isRecoverableSqliteStartupError(error)) throw error;
  console.warn('[SqliteBackup] SQLite startup failed; attempting snapshot recovery:', error);
  if (!new SqliteBackupManager(userDataPath).restoreLatestBackup(databasePath)) {
    console.warn('[SqliteBackup] Snapshot recovery did not restore any database file');
    throw error;
  }
  return openDatabase(databasePath);
}

function restrictSnapshots(userDataPath: string): void {
  const { snapshotsDir } = buildSqliteBackupPaths(userDataPath);
  if (!fs.existsSync(snapshotsDir)) return;
  for (const name of fs.readdirSync(snapshotsDir)) restrictToOwner(path.join(snapshotsDir, name));
}

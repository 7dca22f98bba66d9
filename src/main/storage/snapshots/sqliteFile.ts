import fs from 'node:fs';
import Database from 'better-sqlite3';

export const SQLITE_BACKUP_HEALTH_OK = 'ok';

const COMPANIONS = ['-wal', '-shm'];
const OWNER_ONLY = 0o600;

/** The files that belong to one database, the main one first. */
export function databaseFiles(databasePath: string): string[] {
  return [databasePath, ...companionFiles(databasePath)];
}

export function companionFiles(databasePath: string): string[] {
  return COMPANIONS.map(ending => databasePath + ending);
}

/**
 * Makes a database readable for its owner alone, creating the file when it is missing: SQLite would create it with the
 * process's default rights, and gives its companions the rights of the main file.
 */
export function restrictToOwner(databasePath: string): void {
  if (!fs.existsSync(databasePath)) fs.closeSync(fs.openSync(databasePath, 'a', OWNER_ONLY));
  for (const file of databaseFiles(databasePath)) {
    if (!fs.statSync(file, { throwIfNoEntry: false })?.isFile()) continue;
    try {
      fs.chmodSync(file, OWNER_ONLY);
    } catch (error) {
      // Some file systems know no such rights; the database works on them all the same.
      console.warn(`[Storage] Could not restrict the rights of ${file}:`, error);
    }
  }
}

/** Opens the main database with its settings; closes it again when they cannot be applied. */
export function openDatabase(databasePath: string): Database.Database {
  restrictToOwner(databasePath);
  const db = new Database(databasePath);
  try {
    db.pragma('journal_mode = WAL');
    db.pragma('synchronous = NORMAL');
    db.pragma('cache_size = -8000');
    db.pragma('wal_autocheckpoint = 1000');
    return db;
  } catch (error) {
    closeQuietly(db);
    throw error;
  }
}

export function closeQuietly(db: Database.Database): void {
  try {
    db.close();
  } catch {
    // It is given up anyway.
  }
}

/** The first answer of a check: "ok" for a sound database, the first fault otherwise, empty when there is none. */
export function runCheck(db: Database.Database, check: 'quick_check' | 'integrity_check'): string {
  const answer = db.prepare(`PRAGMA ${check}`).pluck().get();
  return typeof answer === 'string' ? answer : '';
}

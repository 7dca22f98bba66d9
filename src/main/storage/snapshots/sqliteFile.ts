import fs from 'node:fs';
import Database from 'better-sqlite3';

export const SQLITE_BACKUP_HEALTH_OK = 'ok';

const COMPANIONS = ['-wal', '-shm'];
const OWNER_ONLY = 0o600;

/** Returns all files of a database, the main one first. */
export function databaseFiles(databasePath: string): string[] {
  return [databasePath, ...companionFiles(databasePath)];
}

export function companionFiles(databasePath: string): string[] {
  return COMPANIONS.map(ending => databasePath + ending);
}

/**
 * Makes the database private. Creates the file first if necessary, because SQLite would use default permissions. The
 * other files get the permissions of the main one.
 */
export function restrictToOwner(databasePath: string): void {
  if (!fs.existsSync(databasePath)) fs.closeSync(fs.openSync(databasePath, 'a', OWNER_ONLY));
  for (const file of databaseFiles(databasePath)) {
    if (!fs.statSync(file, { throwIfNoEntry: false })?.isFile()) continue;
    try {
      fs.chmodSync(file, OWNER_ONLY);
    } catch (error) {
      // Not every file system supports permissions. The database works without them.
      console.warn(`[Storage] Could not restrict the rights of ${file}:`, error);
    }
  }
}

/** Opens the main database and configures the connection. */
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

/** Leaves no files beside the database, as read-only connections otherwise do. */
export function readDatabase<Result>(file: string, read: (db: Database.Database) => Result): Result {
  const created = companionFiles(file).filter(companion => !fs.existsSync(companion));
  const db = new Database(file, { readonly: true, fileMustExist: true });
  try {
    return read(db);
  } finally {
    db.close();
    for (const companion of created) fs.rmSync(companion, { force: true });
  }
}

export function closeQuietly(db: Database.Database): void {
  try {
    db.close();
  } catch {
    // It is not needed any more.
  }
}

/** Returns "ok" for an intact database, else the first problem. Can be empty. */
export function runCheck(db: Database.Database, check: 'quick_check' | 'integrity_check'): string {
  const answer = db.prepare(`PRAGMA ${check}`).pluck().get();
  return typeof answer === 'string' ? answer : '';
}

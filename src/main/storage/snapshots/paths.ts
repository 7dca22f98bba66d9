/*
 * Derives the places of the database and its backups from the user data folder, and turns a time
 * into a folder name. Nothing here touches the disk, so the folders need not exist.
 */
import path from 'node:path';
import { DB_FILENAME } from '@main/ground/constants';

/**
 * `path.join` turns the slash into the separator of the platform.
 */
const SQLITE_BACKUP_DIR_NAME = 'backups/sqlite';
const SQLITE_BACKUP_SNAPSHOTS_DIR_NAME = 'snapshots';
const SQLITE_BACKUP_QUARANTINE_DIR_NAME = 'quarantine';
const SQLITE_BACKUP_MANIFEST_FILE_NAME = 'manifest.json';
export const SQLITE_BACKUP_FILE_NAME = 'crubelai-latest.sqlite';

export interface SqliteBackupPaths {
  backupDir: string;
  snapshotsDir: string;
  quarantineDir: string;
  manifestPath: string;
}

export function getSqliteMainDbPath(userDataPath: string): string {
  return path.join(userDataPath, DB_FILENAME);
}

export function buildSqliteBackupPaths(userDataPath: string): SqliteBackupPaths {
  const backupDir = path.join(userDataPath, SQLITE_BACKUP_DIR_NAME);
  return {
    backupDir,
    snapshotsDir: path.join(backupDir, SQLITE_BACKUP_SNAPSHOTS_DIR_NAME),
    quarantineDir: path.join(backupDir, SQLITE_BACKUP_QUARANTINE_DIR_NAME),
    manifestPath: path.join(backupDir, SQLITE_BACKUP_MANIFEST_FILE_NAME),
  };
}

/** Returns the local time in a form that is valid as a folder name, like `2025-03-07T09-05-03-042`. */
export function formatTimestampForLocalPath(time: number): string {
  const date = new Date(time);
  // Fills up with zeros: 7 becomes `07`, and 42 with length 3 becomes `042`.
  const digits = (value: number, length = 2) => String(value).padStart(length, '0');
  // `getMonth` counts from 0, so March gives 2 and needs the added 1.
  const day = [digits(date.getFullYear(), 4), digits(date.getMonth() + 1), digits(date.getDate())];
  const clock = [digits(date.getHours()), digits(date.getMinutes()), digits(date.getSeconds())];
  // Windows forbids colons in names, so the clock uses dashes. With the largest unit first, names
  // sort by local time.
  return `${day.join('-')}T${[...clock, digits(date.getMilliseconds(), 3)].join('-')}`;
}

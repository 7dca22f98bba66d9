/*
 * Checks a snapshot file and collects what its manifest record says about the content. The check
 * comes first, so a damaged file throws before its versions or checksum are taken.
 */
import { sha256OfFile } from '../hashing';
import type { SqliteSnapshotRecord } from './manifest';
import { readDatabase, runCheck, SQLITE_BACKUP_HEALTH_OK } from './sqliteFile';

export type SnapshotContent = Pick<
  SqliteSnapshotRecord,
  'checksumSha256' | 'sourceUserVersion' | 'sourceSchemaVersion'
>;

/** Throws if the snapshot is damaged. Reads all of it. */
export function inspectSnapshot(file: string): SnapshotContent {
  const versions = readDatabase(file, db => {
    // `quick_check` is faster than SQLite's full integrity check because it doesn't compare
    // indexes with their tables.
    const answer = runCheck(db, 'quick_check');
    if (answer !== SQLITE_BACKUP_HEALTH_OK) throw new Error(`Backup quick_check failed: ${answer}`);
    return {
      sourceUserVersion: db.pragma('user_version', { simple: true }) as number,
      sourceSchemaVersion: db.pragma('schema_version', { simple: true }) as number,
    };
  });
  return { checksumSha256: sha256OfFile(file), ...versions };
}

import fs from 'node:fs';
import Database from 'better-sqlite3';
import { companionFiles, runCheck, SQLITE_BACKUP_HEALTH_OK } from './sqliteFile';

export interface SnapshotSource {
  sourceUserVersion?: number;
  sourceSchemaVersion?: number;
}

/** Throws if the snapshot is damaged. Reads all of it. */
export function inspectSnapshot(file: string): SnapshotSource {
  const db = new Database(file, { readonly: true, fileMustExist: true });
  try {
    const answer = runCheck(db, 'quick_check');
    if (answer !== SQLITE_BACKUP_HEALTH_OK) throw new Error(`Backup quick_check failed: ${answer}`);
    const userVersion = db.pragma('user_version', { simple: true });
    const schemaVersion = db.pragma('schema_version', { simple: true });
    return {
      ...(Number.isFinite(userVersion) && { sourceUserVersion: userVersion as number }),
      ...(Number.isFinite(schemaVersion) && { sourceSchemaVersion: schemaVersion as number }),
    };
  } finally {
    db.close();
    // Read-only connections leave these files behind.
    for (const companion of companionFiles(file)) fs.rmSync(companion, { force: true });
  }
}

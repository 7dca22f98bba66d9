/*
 * Reads and writes the list of snapshots, which is kept as a JSON file beside them. Reading drops
 * records whose file name can't be used, and both ways sort by creation time, newest first.
 * Writing also deletes the files of snapshots that no longer fit into the list.
 */
import fs from 'node:fs';
import path from 'node:path';
import { SQLITE_BACKUP_FILE_NAME, type SqliteBackupPaths } from './paths';

const SQLITE_BACKUP_RETENTION_COUNT = 1;
const SQLITE_BACKUP_MANIFEST_VERSION = 1;

export type SqliteBackupTrigger = 'periodic' | 'manual';

export interface SqliteSnapshotRecord {
  id: string;
  fileName: string;
  createdAt: number;
  trigger: SqliteBackupTrigger;
  sizeBytes: number;
  checksumSha256: string;
  quickCheck: string;
  sourceUserVersion?: number;
  sourceSchemaVersion?: number;
  /**
   * False for a new snapshot, and true once the database has been restored from it.
   */
  restoreTested: boolean;
}

export interface SqliteBackupManifest {
  version: number;
  snapshots: SqliteSnapshotRecord[];
  updatedAt: number;
}

/** Reads the manifest. A missing or damaged one counts as empty, so that a new snapshot is created. */
export function readManifest(paths: SqliteBackupPaths): SqliteBackupManifest {
  const empty = { version: SQLITE_BACKUP_MANIFEST_VERSION, snapshots: [], updatedAt: Date.now() };
  if (!fs.existsSync(paths.manifestPath)) return empty;
  try {
    const stored = JSON.parse(fs.readFileSync(paths.manifestPath, 'utf8'));
    // The question mark covers a file that contains just `null`, which is valid JSON.
    if (!Array.isArray(stored?.snapshots)) return empty;
    return {
      version: SQLITE_BACKUP_MANIFEST_VERSION,
      snapshots: newestFirst(stored.snapshots.filter(isUsable)),
      updatedAt: typeof stored.updatedAt === 'number' ? stored.updatedAt : empty.updatedAt,
    };
  } catch (error) {
    console.warn('[SqliteBackup] Failed to read backup manifest, using empty state:', error);
    return empty;
  }
}

/** Keeps only the latest snapshots. */
export function writeManifest(paths: SqliteBackupPaths, snapshots: SqliteSnapshotRecord[]): SqliteBackupManifest {
  fs.mkdirSync(paths.snapshotsDir, { recursive: true });
  const sorted = newestFirst(snapshots);
  const written = {
    version: SQLITE_BACKUP_MANIFEST_VERSION,
    snapshots: sorted.slice(0, SQLITE_BACKUP_RETENTION_COUNT),
    updatedAt: Date.now(),
  };
  // Written beside the manifest and then renamed over it, so an interrupted write leaves the old
  // manifest whole.
  const draft = `${paths.manifestPath}.tmp`;
  fs.writeFileSync(draft, JSON.stringify(written, null, 2));
  fs.renameSync(draft, paths.manifestPath);
  // Files go after the new manifest is in place, so it doesn't list a snapshot deleted here.
  for (const { fileName } of sorted.slice(SQLITE_BACKUP_RETENTION_COUNT)) {
    // Successive snapshots can share this name. An old record then points to the newest file,
    // which must stay.
    if (fileName !== SQLITE_BACKUP_FILE_NAME) fs.rmSync(path.join(paths.snapshotsDir, fileName), { force: true });
  }
  return written;
}

function newestFirst(snapshots: SqliteSnapshotRecord[]) {
  // Sorts a copy, because `sort` would reorder the caller's list.
  return [...snapshots].sort((a, b) => b.createdAt - a.createdAt);
}

// The name becomes part of a path whose file may be deleted, so it must not lead out of the folder.
function isUsable(record: SqliteSnapshotRecord | null): boolean {
  const name = record?.fileName;
  // `../../crubelai.sqlite` fails because its base name is `crubelai.sqlite`. The names `.` and
  // `..` equal their own base names, so they need separate checks.
  return typeof name === 'string' && name !== '' && name !== '..' && name !== '.' && path.basename(name) === name;
}

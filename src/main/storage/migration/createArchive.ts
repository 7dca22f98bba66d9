/*
 * Packs the user data into a compressed tar file by way of a staging directory. The data is copied
 * there first, the database is put in from its snapshot, and a manifest with summaries of the copy
 * is added. The result is written as a draft beside its final place, and a backup is unpacked and
 * checked once more before the draft is renamed. A rollback takes the same path without the
 * checks, so that damaged data can be kept too.
 */
import fs from 'node:fs';
import path from 'node:path';
import { APP_NAME, DB_FILENAME } from '@main/ground/constants';
import { create } from 'tar';
import { databaseFiles } from '../snapshots/sqliteFile';
import {
  ARCHIVE_FORMAT,
  ARCHIVE_FORMAT_VERSION,
  type ArchiveKind,
  CURRENT_ARCHIVE_ROOT,
  type DataMigrationManifest,
  MANIFEST_FILE_NAME,
} from './archiveFormat';
import { assertMigrationSqliteReadySync } from './comparisons';
import {
  EXCLUDED_RELATIVE_PATHS,
  EXCLUDED_TOP_LEVEL_NAMES,
  EXCLUDED_TOP_LEVEL_PREFIXES,
  isExcluded,
} from './exclusions';
import { flushFile } from './flushFile';
import { inspectMigrationArchiveSync } from './inspectArchive';
import { readSqliteMigrationSummarySync } from './sqliteSummary';
import { assertStagedStateMatches, stageUserData } from './staging';
import { readOpenClawStateMigrationSummarySync } from './stateSummary';
import { createTemporaryDirectory, isTemporary, temporaryName } from './temporary';
import { type Exclude, walk } from './walk';

interface CreateArchiveInput {
  userDataPath: string;
  outputPath: string;
  /** A rollback holds the data as it lies on the disk, and is not checked. */
  archiveKind?: ArchiveKind;
  /** Takes the place of the database, which may be open. */
  sqliteSnapshotPath?: string;
}

export interface WrittenArchive {
  outputPath: string;
  sizeBytes: number;
}

/** Replaces an older archive of that name only once the new one is complete. */
export function createMigrationArchiveSync(input: CreateArchiveInput): WrittenArchive {
  const { archiveKind = 'backup', sqliteSnapshotPath } = input;
  const userDataPath = path.resolve(input.userDataPath);
  const outputPath = path.resolve(input.outputPath);
  const outputFolder = path.dirname(outputPath);
  const isBackup = archiveKind === 'backup';

  // With a snapshot, the live database files stay out, as the snapshot takes their place. The
  // archive and the temporary files may lie within the user data, and would otherwise be packed
  // into themselves.
  const isLeftOut: Exclude = (relativePath, absolutePath) =>
    isExcluded(relativePath) ||
    (sqliteSnapshotPath !== undefined && databaseFiles(DB_FILENAME).includes(relativePath)) ||
    absolutePath === outputPath ||
    isTemporary(absolutePath);

  fs.mkdirSync(outputFolder, { recursive: true });
  // The draft lies in the same folder as the archive, because a rename can't cross from one disk
  // to another.
  const draft = path.join(outputFolder, `${temporaryName()}.tar.gz`);
  // The room needed is the size of all files to be copied. The two folders are alternatives for
  // when the usual temporary directory is too full.
  const temporary = createTemporaryDirectory('', measure(userDataPath, isLeftOut) + sizeOf(sqliteSnapshotPath), [
    outputFolder,
    path.dirname(userDataPath),
  ]);
  try {
    const stage = path.join(temporary, 'stage');
    const root = path.join(stage, CURRENT_ARCHIVE_ROOT);
    const database = path.join(root, DB_FILENAME);
    fs.mkdirSync(root, { recursive: true });
    stageUserData(userDataPath, root, isLeftOut);
    if (isBackup) assertStagedStateMatches(userDataPath, root);
    // Without a snapshot the database has already been staged with the other files. The flag lets
    // the copy share its blocks with the source where the file system can do so.
    if (sqliteSnapshotPath) fs.copyFileSync(sqliteSnapshotPath, database, fs.constants.COPYFILE_FICLONE);

    // Both summaries are taken from the staged copy, which no longer changes, and before the
    // manifest is written into it.
    const manifest = describeArchive(archiveKind, {
      sqlite: isBackup
        ? assertMigrationSqliteReadySync(database, 'Backup staging')
        : readSqliteMigrationSummarySync(database),
      openclawState: readOpenClawStateMigrationSummarySync(root),
    });
    fs.writeFileSync(path.join(root, MANIFEST_FILE_NAME), JSON.stringify(manifest, null, 2));

    // It holds the settings of skills and mail accounts in a readable form.
    create({ file: draft, cwd: stage, gzip: true, portable: true, sync: true, mode: 0o600 }, [CURRENT_ARCHIVE_ROOT]);
    // The stage is removed before the inspection, which unpacks the draft and needs room of its
    // own.
    fs.rmSync(temporary, { recursive: true, force: true });
    if (isBackup) inspectMigrationArchiveSync(draft);
    // Otherwise, a power failure could leave an empty file in place of the older archive.
    flushFile(draft);
    fs.renameSync(draft, outputPath);
    return { outputPath, sizeBytes: fs.statSync(outputPath).size };
  } finally {
    // After a success neither path exists any more, and `force` makes that no error.
    fs.rmSync(temporary, { recursive: true, force: true });
    fs.rmSync(draft, { force: true });
  }
}

/**
 * Records what was left out along with the summaries, so that an archive describes itself.
 */
function describeArchive(
  archiveKind: ArchiveKind,
  summaries: Pick<DataMigrationManifest, 'sqlite' | 'openclawState'>,
): DataMigrationManifest {
  return {
    format: ARCHIVE_FORMAT,
    version: ARCHIVE_FORMAT_VERSION,
    appName: APP_NAME,
    archiveKind,
    archiveRoot: CURRENT_ARCHIVE_ROOT,
    createdAt: new Date().toISOString(),
    platform: process.platform,
    arch: process.arch,
    includesWorkingDirectories: false,
    excludedTopLevelNames: EXCLUDED_TOP_LEVEL_NAMES,
    excludedTopLevelPrefixes: EXCLUDED_TOP_LEVEL_PREFIXES,
    excludedRelativePaths: EXCLUDED_RELATIVE_PATHS,
    ...summaries,
  };
}

function measure(root: string, exclude: Exclude): number {
  let bytes = 0;
  for (const { stat } of walk(root, exclude)) bytes += stat.size;
  return bytes;
}

/**
 * Is 0 without a snapshot, because `measure` has then counted the database already.
 */
const sizeOf = (file: string | undefined) => (file ? fs.statSync(file).size : 0);

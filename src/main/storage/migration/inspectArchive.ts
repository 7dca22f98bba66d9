import fs from 'node:fs';
import path from 'node:path';
import { DB_FILENAME } from '@main/ground/constants';
import { isDirectory } from '@main/ground/files';
import { errorText } from '@shared/errorText';
import Database from 'better-sqlite3';
import { extract, list, type ReadEntry } from 'tar';
import { ensureSchema } from '../schema';
import { t } from '../texts';
import { isFileEntry, locateEntry } from './archiveEntries';
import { type ArchiveKind, CURRENT_ARCHIVE_ROOT, MANIFEST_FILE_NAME, readMigrationManifestSync } from './archiveFormat';
import {
  assertManifestSqliteSummaryMatches,
  assertMigrationSqliteReadySync,
  assertOpenClawStateSummaryValuesMatch,
} from './comparisons';
import { readOpenClawStateMigrationSummarySync } from './stateSummary';
import { createTemporaryDirectory } from './temporary';

const READING = {
  sync: true,
  // What is read at once is unpacked at once, to up to a thousand times as much.
  maxReadSize: 64 << 10,
  // A sound backup may contain a large empty file. Whether there is room for it is checked before it is unpacked.
  maxDecompressionRatio: Number.POSITIVE_INFINITY,
} as const;

/** Ours have some kilobytes. It is read at once, and a huge one would end the program. */
const MOST_MANIFEST_BYTES = 16 << 20;

/** Every backup has these. */
const BACKUP_FILES = [DB_FILENAME, MANIFEST_FILE_NAME];

interface ExtractedArchive {
  /** The caller removes it. */
  tempRoot: string;
  /** The copy of a user data directory in it. */
  sourceRoot: string;
}

/** Checks a backup, also by unpacking it. Returns how much room its content needs. */
export function inspectMigrationArchiveSync(archivePath: string): number {
  const unpackedBytes = readEntries(archivePath, BACKUP_FILES);
  const { tempRoot, sourceRoot } = unpack(archivePath, 'inspect-', unpackedBytes);
  try {
    validateExtractedArchiveContentSync(sourceRoot);
    return unpackedBytes;
  } finally {
    fs.rmSync(tempRoot, { recursive: true, force: true });
  }
}

/**
 * Unpacks an archive for a restore. `otherPlaces` are tried when the system's temporary directory is too full. A
 * rollback is taken as it is, because it may hold damaged data.
 */
export function extractMigrationArchiveToTempSync(
  archivePath: string,
  { archiveKind = 'backup', otherPlaces = [] }: { archiveKind?: ArchiveKind; otherPlaces?: string[] } = {},
): ExtractedArchive {
  const isBackup = archiveKind === 'backup';
  const unpackedBytes = readEntries(archivePath, isBackup ? BACKUP_FILES : []);
  const extracted = unpack(archivePath, 'restore-', unpackedBytes, otherPlaces);
  try {
    if (!isDirectory(extracted.sourceRoot)) {
      throw new Error('Backup archive did not extract a valid Kelvra Vorlo Code user data directory.');
    }
    if (isBackup) validateExtractedArchiveContentSync(extracted.sourceRoot);
    return extracted;
  } catch (error) {
    fs.rmSync(extracted.tempRoot, { recursive: true, force: true });
    throw error;
  }
}

function validateExtractedArchiveContentSync(root: string): void {
  const manifest = readMigrationManifestSync(root);
  const database = path.join(root, DB_FILENAME);
  const sqlite = assertMigrationSqliteReadySync(database, 'Backup archive');
  assertManifestSqliteSummaryMatches(manifest.sqlite, sqlite, 'Backup archive manifest');
  if (!manifest.openclawState) throw new Error('Backup archive manifest is missing OpenClaw state summary.');
  const openclawState = readOpenClawStateMigrationSummarySync(root);
  assertOpenClawStateSummaryValuesMatch(manifest.openclawState, openclawState, 'Backup archive manifest');
  assertUsableDatabase(database);
}

/** Brings the extracted database up to date, as the next start would. If that failed then, the program could not start. */
function assertUsableDatabase(file: string): void {
  const db = new Database(file, { fileMustExist: true });
  try {
    const foreign = db.prepare("SELECT name FROM sqlite_master WHERE type IN ('trigger', 'view')").pluck().get();
    if (foreign !== undefined) throw new Error(`${foreign} is no table.`);
    ensureSchema(db);
  } catch (error) {
    throw new Error(t('migrationDatabaseForeign', { reason: errorText(error) }));
  } finally {
    db.close();
  }
}

/** Checks what an archive lists, and returns the size of its content. */
function readEntries(archivePath: string, requiredFiles: string[]): number {
  if (!/\.(tar\.gz|tgz)$/i.test(archivePath)) throw new Error('Backup archive must be a .tar.gz or .tgz file.');
  let unpackedBytes = 0;
  let isEmpty = true;
  const found = new Set<string>();
  readTar(refuse =>
    list({
      file: archivePath,
      ...READING,
      onwarn: refuse,
      onReadEntry(entry) {
        const relativePath = locateEntry(entry);
        isEmpty = false;
        unpackedBytes += entry.size;
        if (!BACKUP_FILES.includes(relativePath)) return;
        if (!isFileEntry(entry)) throw new Error(`Backup archive ${relativePath} entry is not a file.`);
        if (relativePath === MANIFEST_FILE_NAME && entry.size > MOST_MANIFEST_BYTES) {
          throw new Error(`Backup archive contains an unreadable ${MANIFEST_FILE_NAME}: It is too large.`);
        }
        found.add(relativePath);
      },
    }),
  );
  if (isEmpty) throw new Error('Backup archive is empty or missing Kelvra Vorlo Code user data.');
  const missing = requiredFiles.find(name => !found.has(name));
  if (missing) throw new Error(`Backup archive is missing ${missing}.`);
  return unpackedBytes;
}

function unpack(archivePath: string, purpose: string, bytes: number, otherPlaces: string[] = []): ExtractedArchive {
  const tempRoot = createTemporaryDirectory(purpose, bytes, [...otherPlaces, path.dirname(archivePath)]);
  try {
    readTar(refuse =>
      extract({
        file: archivePath,
        cwd: tempRoot,
        ...READING,
        // A link that is already there would lead out of the directory.
        unlink: true,
        preserveOwner: false,
        onwarn: refuse,
        filter(_path, entry) {
          locateEntry(entry as ReadEntry);
          return true;
        },
      }),
    );
    return { tempRoot, sourceRoot: path.join(tempRoot, CURRENT_ARCHIVE_ROOT) };
  } catch (error) {
    fs.rmSync(tempRoot, { recursive: true, force: true });
    throw error;
  }
}

/** The library passes over damaged parts of an archive with a warning, but half of a backup is none. */
function readTar(read: (refuse: (code: string, message: string | Error) => void) => void): void {
  try {
    read((code, message) => {
      throw Object.assign(new Error(errorText(message)), { code });
    });
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (typeof code === 'string' && /^(TAR_|Z_)/.test(code)) {
      throw new Error(t('migrationArchiveDamaged', { reason: errorText(error) }));
    }
    throw error;
  }
}

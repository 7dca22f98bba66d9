/*
 * Defines how an archive is laid out and described, and reads that description back. The writer
 * fills a manifest with these constants, and the reader accepts it only if format, version and
 * root are exactly the same. The summaries in it are passed on for later comparison with the
 * unpacked data.
 */
import fs from 'node:fs';
import path from 'node:path';
import { errorText } from '@shared/errorText';
import { recordOf } from '@shared/json';
import type { SqliteMigrationSummary } from './sqliteSummary';
import type { OpenClawStateMigrationSummary } from './stateSummary';

export const ARCHIVE_FORMAT = 'crubel-user-data';
/**
 * The reader accepts this number only, so raising it makes existing archives unreadable.
 */
export const ARCHIVE_FORMAT_VERSION = 1;
/** The only directory at the top of an archive. */
export const CURRENT_ARCHIVE_ROOT = 'vorlo-code-data';
export const MANIFEST_FILE_NAME = 'backup-manifest.json';

export type ArchiveKind = 'backup' | 'rollback';

export interface DataMigrationManifest {
  format: string;
  version: number;
  appName: string;
  archiveKind: ArchiveKind;
  archiveRoot: string;
  createdAt: string;
  platform: string;
  arch: string;
  includesWorkingDirectories: boolean;
  excludedTopLevelNames: string[];
  excludedTopLevelPrefixes: string[];
  excludedRelativePaths: string[];
  sqlite: SqliteMigrationSummary;
  openclawState: OpenClawStateMigrationSummary;
}

/** Reads the manifest of an unpacked archive, and checks that it is in our format. */
export function readMigrationManifestSync(root: string): DataMigrationManifest {
  const file = path.join(root, MANIFEST_FILE_NAME);
  if (!fs.existsSync(file)) throw new Error(`Backup archive is missing ${MANIFEST_FILE_NAME}.`);
  // Only these three fields are checked. The cast below vouches for nothing else, so `sqlite`, for
  // example, may be missing in spite of its type.
  const { format, version, archiveRoot, ...rest } = parse(fs.readFileSync(file, 'utf8'));
  if (format !== ARCHIVE_FORMAT) {
    throw new Error(`Backup archive manifest format is unsupported: ${format || 'missing'}.`);
  }
  if (version !== ARCHIVE_FORMAT_VERSION) {
    // With `??` a version of 0 is reported as 0, and only an absent one as missing.
    throw new Error(`Backup archive manifest version is unsupported: ${version ?? 'missing'}.`);
  }
  if (archiveRoot !== CURRENT_ARCHIVE_ROOT) {
    throw new Error(`Backup archive manifest root is unsupported: ${archiveRoot || 'missing'}.`);
  }
  return { format, version, archiveRoot, ...rest } as DataMigrationManifest;
}

function parse(text: string): Record<string, unknown> {
  try {
    return recordOf(JSON.parse(text));
  } catch (error) {
    throw new Error(`Backup archive contains an unreadable ${MANIFEST_FILE_NAME}: ${errorText(error)}`);
  }
}

import type { Dirent } from 'node:fs';
import fs from 'node:fs/promises';
import path from 'node:path';
import { COWORK_TEMP_ATTACHMENTS_DIR_NAME } from '@shared/cowork/constants';
import { GITIGNORE_FILE_NAME, isRealDirectory } from './directory';

/** Messages refer to attachments, and the user can send them again. */
const COWORK_TEMP_ATTACHMENTS_RETENTION_MS = 90 * 24 * 60 * 60 * 1000;
const SWEEP_MAX_ENTRIES = 20_000;
const MAX_SWEEP_DEPTH = 8;

interface SweepOptions {
  /** Only counts. */
  dryRun?: boolean;
  maxEntries?: number;
  maxDepth?: number;
}

interface SweepResult {
  deletedFiles: number;
  freedBytes: number;
  totalFiles: number;
  totalBytes: number;
  skippedEntries: number;
  /** There are more entries than one sweep visits. */
  truncated: boolean;
}

/**
 * Deletes the files in a temporary directory, but no recent attachments. Follows no links, and passes over what it can't
 * read or delete.
 */
export async function sweepCoworkTempDir(
  tempDir: string,
  { dryRun = false, maxEntries = SWEEP_MAX_ENTRIES, maxDepth = MAX_SWEEP_DEPTH }: SweepOptions = {},
): Promise<SweepResult> {
  const now = Date.now();
  const result: SweepResult = {
    deletedFiles: 0,
    freedBytes: 0,
    totalFiles: 0,
    totalBytes: 0,
    skippedEntries: 0,
    truncated: false,
  };
  let visited = 0;

  async function sweepDirectory(directory: string, level: number, retention: number): Promise<void> {
    for (const entry of await fs.readdir(directory, { withFileTypes: true })) {
      if (visited === maxEntries) {
        result.truncated = true;
        return;
      }
      visited++;
      await sweepEntry(entry, level, retention).catch(() => result.skippedEntries++);
    }
  }

  async function sweepEntry(entry: Dirent, level: number, retention: number): Promise<void> {
    const file = path.join(entry.parentPath, entry.name);
    if (entry.isDirectory() && level < maxDepth) {
      const isAttachments = level === 0 && entry.name === COWORK_TEMP_ATTACHMENTS_DIR_NAME;
      await sweepDirectory(file, level + 1, isAttachments ? COWORK_TEMP_ATTACHMENTS_RETENTION_MS : retention);
      // Fails while something is left in it.
      if (!dryRun) await fs.rmdir(file).catch(() => {});
    } else if (entry.isFile()) {
      await sweepFile(file, level === 0 && entry.name === GITIGNORE_FILE_NAME ? Infinity : retention);
    } else {
      result.skippedEntries++;
    }
  }

  async function sweepFile(file: string, retention: number): Promise<void> {
    const { size, mtimeMs } = await fs.lstat(file);
    result.totalFiles++;
    result.totalBytes += size;
    if (now - mtimeMs < retention) return;
    if (!dryRun) await fs.unlink(file);
    result.deletedFiles++;
    result.freedBytes += size;
  }

  if (isRealDirectory(tempDir)) {
    await sweepDirectory(tempDir, 0, 0).catch(() => result.skippedEntries++);
  }
  return result;
}

/** Returns what lies in a temporary directory, and what cleaning would delete now. */
export async function measureCoworkTempDir(tempDir: string) {
  const swept = await sweepCoworkTempDir(tempDir, { dryRun: true });
  return {
    totalBytes: swept.totalBytes,
    totalFiles: swept.totalFiles,
    cleanableBytes: swept.freedBytes,
    cleanableFiles: swept.deletedFiles,
    truncated: swept.truncated,
  };
}

/*
 * Measures and cleans the temporary directories in the working folders of sessions. Both
 * operations walk the same list of candidates, whose keys are normalised paths, and compare the
 * user's selection and the active folders by the same keys. A path that is selected but belongs to
 * no session is therefore never reached. Cleaning also holds a flag, so that one janitor runs a
 * single cleaning at a time.
 */
import path from 'node:path';
import type { CoworkTempCleanSummary, CoworkTempDirUsage, CoworkTempStoragePreview } from '@shared/cowork/records';
import { ensureCoworkTempGitignore, getCoworkTempDirPath, isRealDirectory } from './directory';
import { measureCoworkTempDir, sweepCoworkTempDir } from './sweep';

interface JanitorDeps {
  /**
   * May contain blanks and several spellings of one folder; `listCandidates` sorts that out.
   */
  listAllCwds(): string[];
  /** Those that nobody may touch now. */
  listActiveCwds(): string[];
}

interface CoworkTempJanitor {
  preview(): Promise<CoworkTempStoragePreview>;
  /** Cleans those of the directories that belong to sessions. Returns what it did, also after a failure. */
  clean(selectedCwds: string[]): Promise<CoworkTempCleanSummary>;
}

/**
 * Resolving also drops a trailing slash, so `/code/a/` equals `/code/a`. A blank path resolves to
 * the process's own working directory, so callers have to exclude blanks beforehand. The result
 * serves for comparison only, as it may be in lower case.
 */
export function normalizeCwdForCompare(cwd: string, platform: NodeJS.Platform = process.platform): string {
  const resolved = path.resolve(cwd.trim());
  return platform === 'win32' ? resolved.toLowerCase() : resolved;
}

/** Deletes the temporary files of agents, when the user wants it. */
export function createCoworkTempJanitor({ listAllCwds, listActiveCwds }: JanitorDeps): CoworkTempJanitor {
  let isCleaning = false;

  // Reads the list anew on each call. An error passes through, so that an unknown state doesn't
  // count as "nobody is active".
  const listActive = () => new Set(listActiveCwds().map(cwd => normalizeCwdForCompare(cwd)));

  /** Returns each directory once, by the form in which they are compared. */
  function listCandidates(): Map<string, string> {
    const candidates = new Map<string, string>();
    for (const cwd of listAllCwds()) {
      const key = normalizeCwdForCompare(cwd);
      // The first spelling wins and keeps its case, because this path is shown and used for file
      // access.
      if (cwd.trim() && !candidates.has(key)) candidates.set(key, path.resolve(cwd.trim()));
    }
    return candidates;
  }

  async function preview(): Promise<CoworkTempStoragePreview> {
    const active = listActive();
    const dirs: CoworkTempDirUsage[] = [];
    for (const [key, cwd] of listCandidates()) {
      const tempDir = getCoworkTempDirPath(cwd);
      const usage = await measureCoworkTempDir(tempDir);
      const isActive = active.has(key);
      // Spread after `usage` below, so that it replaces the measured values: an active folder
      // shows its full size, but nothing to clean.
      const cleanable = isActive ? { cleanableBytes: 0, cleanableFiles: 0 } : {};
      if (usage.totalFiles > 0) dirs.push({ cwd, tempDir, isActive, ...usage, ...cleanable });
    }
    dirs.sort((a, b) => b.cleanableBytes - a.cleanableBytes);
    const sum = (field: 'totalBytes' | 'totalFiles' | 'cleanableBytes' | 'cleanableFiles') =>
      dirs.reduce((total, usage) => total + usage[field], 0);
    return {
      dirs,
      bytes: sum('totalBytes'),
      files: sum('totalFiles'),
      cleanableBytes: sum('cleanableBytes'),
      cleanableFiles: sum('cleanableFiles'),
      truncated: dirs.some(({ truncated }) => truncated),
    };
  }

  // A call during another cleaning returns the summary with zeros and doesn't wait.
  async function clean(selectedCwds: string[]): Promise<CoworkTempCleanSummary> {
    const summary = { sweptDirs: 0, deletedFiles: 0, freedBytes: 0, skippedEntries: 0, truncated: false };
    if (isCleaning) return summary;
    const selection = new Set(selectedCwds.map(cwd => normalizeCwdForCompare(cwd)));
    isCleaning = true;
    try {
      for (const [key, cwd] of listCandidates()) {
        const tempDir = getCoworkTempDirPath(cwd);
        // Asked for each directory, because a session can have started meanwhile.
        if (!selection.has(key) || !isRealDirectory(tempDir) || listActive().has(key)) continue;
        await cleanDirectory(tempDir, summary);
      }
    } catch (error) {
      // The error ends the loop, so later directories stay untouched, while the summary keeps the
      // counts of those already finished.
      console.error('[CoworkTempJanitor] clean failed:', error);
    } finally {
      isCleaning = false;
    }
    const { deletedFiles, freedBytes, sweptDirs } = summary;
    if (deletedFiles > 0) {
      console.log(
        `[CoworkTempJanitor] manual clean removed ${deletedFiles} files (${freedBytes} bytes) across ${sweptDirs} dirs`,
      );
    }
    return summary;
  }

  return { preview, clean };
}

/**
 * Writes `.gitignore` first, also where it was missing; the sweep keeps that file. A directory
 * counts as swept even if nothing in it was deleted, and `truncated` stays true once any sweep has
 * set it.
 */
async function cleanDirectory(tempDir: string, summary: CoworkTempCleanSummary): Promise<void> {
  ensureCoworkTempGitignore(tempDir);
  const swept = await sweepCoworkTempDir(tempDir);
  summary.sweptDirs++;
  summary.deletedFiles += swept.deletedFiles;
  summary.freedBytes += swept.freedBytes;
  summary.skippedEntries += swept.skippedEntries;
  summary.truncated ||= swept.truncated;
  if (swept.deletedFiles > 0) {
    console.debug(`[CoworkTempJanitor] cleaned ${tempDir}: ${swept.deletedFiles} files, ${swept.freedBytes} bytes`);
  }
}

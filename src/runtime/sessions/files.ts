import { renameSync, rmSync, writeFileSync } from 'node:fs';
import { RunObstacle } from '@shared/runtime';

/** Other users of the computer must not read sessions. */
export const PRIVATE_DIR = 0o700;
export const PRIVATE_FILE = 0o600;

/** Replaces a file in one step, so that it is never incomplete. */
export function replaceFile(path: string, content: string | Uint8Array): void {
  const fresh = `${path}.tmp-${process.pid}`;
  try {
    writeFileSync(fresh, content, { mode: PRIVATE_FILE });
    renameSync(fresh, path);
  } catch (error) {
    rmSync(fresh, { force: true });
    throw writeFailure(error);
  }
}

/** Explains to the user what to do about a full disk. */
export function writeFailure(error: unknown): unknown {
  if ((error as NodeJS.ErrnoException).code !== 'ENOSPC') return error;
  return new Error(RunObstacle.DiskFull);
}

export const isMissing = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT';

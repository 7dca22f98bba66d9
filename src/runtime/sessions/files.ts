import { renameSync, rmSync, writeFileSync } from 'node:fs';

/** What a session holds is the user's own: nobody else on the machine may read it. */
export const PRIVATE_DIR = 0o700;
export const PRIVATE_FILE = 0o600;

/** The old content stays whole until the new one takes its place. */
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

/** A full disk is the user's to mend, so the error says how. */
export function writeFailure(error: unknown): unknown {
  if ((error as NodeJS.ErrnoException).code !== 'ENOSPC') return error;
  return new Error('The disk is full, so the conversation cannot go on. Make room and send your message again.');
}

export const isMissing = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT';

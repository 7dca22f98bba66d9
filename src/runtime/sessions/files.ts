import { renameSync, writeFileSync } from 'node:fs';

/** What a session holds is the user's own: nobody else on the machine may read it. */
export const PRIVATE_DIR = 0o700;
export const PRIVATE_FILE = 0o600;

/** The old content stays whole until the new one takes its place. */
export function replaceFile(path: string, text: string): void {
  const fresh = `${path}.tmp-${process.pid}`;
  writeFileSync(fresh, text, { mode: PRIVATE_FILE });
  renameSync(fresh, path);
}

export const isMissing = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT';

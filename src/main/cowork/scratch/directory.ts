import fs from 'node:fs';
import path from 'node:path';
import { COWORK_TEMP_DIR_NAME } from '@shared/cowork/constants';

export const GITIGNORE_FILE_NAME = '.gitignore';

export const getCoworkTempDirPath = (cwd: string) => path.join(cwd, COWORK_TEMP_DIR_NAME);

/** Returns the temporary directory that contains the path. */
export function findCoworkTempRoot(childPath: string): string | null {
  const segments = path.resolve(childPath).split(path.sep);
  const last = segments.lastIndexOf(COWORK_TEMP_DIR_NAME);
  return last === -1 ? null : segments.slice(0, last + 1).join(path.sep);
}

/** Excludes temporary files from the user's repository. */
export function ensureCoworkTempGitignore(tempDir: string): void {
  try {
    if (!isRealDirectory(tempDir)) return;
    fs.writeFileSync(path.join(tempDir, GITIGNORE_FILE_NAME), '*\n', { flag: 'wx' });
  } catch {
    // It exists already, or the folder is read-only. In that case saving the attachment will report it.
  }
}

/** A link is none: it could lead to any of the user's folders. */
export const isRealDirectory = (directory: string) =>
  fs.lstatSync(directory, { throwIfNoEntry: false })?.isDirectory() ?? false;

/*
 * Turns a chosen path into a directory that a session can use, and refuses Windows drive roots and
 * paths that lead to something other than a directory.
 */
import fs from 'node:fs';
import path from 'node:path';

/** The absolute directory that a session works in, made if it is missing. */
export function resolveTaskWorkingDirectory(workspaceRoot: string): string {
  const directory = path.resolve(workspaceRoot);
  if (process.platform === 'win32' && /^[a-z]:\\?$/i.test(directory)) {
    throw new Error(
      `Cannot use a drive root as the working directory (${directory}). Please select a subfolder instead, for example: ${directory}Projects`,
    );
  }
  const found = fs.statSync(directory, { throwIfNoEntry: false });
  if (found && !found.isDirectory()) throw new Error(`Selected workspace is not a directory: ${directory}`);
  // Missing parent directories are made too, so a nested new path works.
  if (!found) fs.mkdirSync(directory, { recursive: true });
  return directory;
}

import { homedir } from 'node:os';
import { isAbsolute, join, relative, resolve, sep } from 'node:path';

/** Resolves relative paths in the run's directory, and "~" to the user's home. */
export function resolvePath(path: string, cwd: string): string {
  if (path.includes('\0')) throw new Error('The path holds a NUL character.');
  if (path === '~') return homedir();
  if (/^~[/\\]/.test(path)) return join(homedir(), path.slice(2));
  return resolve(cwd, path);
}

/** Shortens paths inside the run's directory. */
export function shownPath(path: string, cwd: string): string {
  const short = relative(cwd, path);
  if (!short) return '.';
  return isAbsolute(short) || short === '..' || short.startsWith(`..${sep}`) ? path : short;
}

import path from 'node:path';

type Env = Record<string, string>;

/** Windows does not distinguish these forms of a directory. */
const formOf = (entry: string) => entry.toLowerCase().replace(/[\\/]+$/, '');

/** Joins search paths. Each directory is listed once, where it comes first. */
export function mergeWindowsPath(...lists: (string | null | undefined)[]): string {
  const entries = new Map<string, string>();
  for (const part of lists.flatMap(list => (list ?? '').split(';'))) {
    const entry = part.trim();
    if (entry && !entries.has(formOf(entry))) entries.set(formOf(entry), entry);
  }
  return [...entries.values()].join(';');
}

/**
 * Gives the search path the name that everything here uses. Windows ignores the case of names, but a program that
 * starts another one can pass on several.
 */
export function normalizePathKey(env: Env): void {
  const names = Object.keys(env).filter(name => name.toLowerCase() === 'path');
  if (names.length === 1 && names[0] === 'PATH') return;
  const merged = mergeWindowsPath(...names.map(name => env[name]));
  for (const name of names) delete env[name];
  env.PATH = merged;
}

/** Where Node.js usually lies, also before the system knows of it. */
export const usualNodeFolders = (env: Env) =>
  [
    'C:\\Program Files\\nodejs',
    'C:\\Program Files (x86)\\nodejs',
    `${env.APPDATA ?? ''}\\npm`,
    `${env.LOCALAPPDATA ?? ''}\\Programs\\nodejs`,
  ].join(';');

/** Below the root of the system. */
const WINDOWS_SYSTEM_PATH_ENTRIES = [
  'System32',
  'System32\\Wbem',
  'System32\\WindowsPowerShell\\v1.0',
  'System32\\OpenSSH',
  '',
];

/** Adds the system's own programs at the end, so that the user's take precedence. */
export function ensureWindowsSystemPathEntries(env: Env, exists: (folder: string) => boolean): void {
  const root = env.SystemRoot || env.SYSTEMROOT || 'C:\\windows';
  const folders = WINDOWS_SYSTEM_PATH_ENTRIES.map(name => path.win32.join(root, name));
  env.PATH = mergeWindowsPath(env.PATH, folders.filter(exists).join(';'));
}

/** Adds variables without which Windows programs fail, from this process if it has them. */
export function ensureWindowsSystemEnvVars(env: Env, own: NodeJS.ProcessEnv): void {
  const root = own.SystemRoot || own.SYSTEMROOT;
  env.SystemRoot ||= root || 'C:\\windows';
  env.windir ||= own.windir || own.WINDIR || root || 'C:\\windows';
  env.COMSPEC ||= own.COMSPEC || own.comspec || 'C:\\windows\\system32\\cmd.exe';
  env.SYSTEMDRIVE ||= own.SYSTEMDRIVE || own.SystemDrive || 'C:';
}

const BASH_BOOTSTRAP = '/usr/bin:/bin';

/** While git-bash starts, it already needs its own programs. */
export function ensureWindowsBashBootstrapPath(env: Env): void {
  const entries = (env.PATH ?? '').split(';').map(entry => entry.trim());
  if (env.PATH && !entries.includes(BASH_BOOTSTRAP)) env.PATH = `${BASH_BOOTSTRAP};${env.PATH}`;
}

/** The profile of git-bash adds this to its own search path, separated by colons. */
export function ensureWindowsOriginalPath(env: Env): void {
  if (env.PATH) env.ORIGINAL_PATH = convertWindowsPathToMsys(env.PATH);
}

export const convertWindowsPathToMsys = (windowsPath: string) =>
  windowsPath
    .split(';')
    .map(entry => entry.trim())
    .filter(Boolean)
    .map(singleWindowsPathToPosix)
    .join(':');

/** Writes a path as git-bash does. */
export function singleWindowsPathToPosix(windowsPath: string): string {
  if (windowsPath.startsWith('/')) return windowsPath;
  const slashed = windowsPath.replaceAll('\\', '/');
  const [, drive, rest] = /^([a-z]):\/+(.*?)\/*$/i.exec(slashed) ?? [];
  if (!drive) return slashed;
  return `/${drive.toLowerCase()}${rest && `/${rest}`}`;
}

import path from 'node:path';

const LOCAL_NO_PROXY_ENTRIES = ['localhost', '127.0.0.1', '::1'];

const splitPath = (list: string | undefined) => (list ?? '').split(path.delimiter).filter(Boolean);

/** Adds entries at the front, without duplicates. */
export function appendEnvPath(
  current: string | undefined,
  additions: (string | null | undefined)[],
): string | undefined {
  const entries = new Set([...additions.filter(Boolean), ...splitPath(current)]);
  return entries.size ? [...entries].join(path.delimiter) : current;
}

/**
 * Adds the login shell's directories, which are missing if the program was started from the desktop. If the list
 * already contains them all, it comes from a terminal, and its order may matter, for example for a virtual environment.
 */
export function mergeLoginShellPath(inherited: string | undefined, loginShellPath: string | null): string | undefined {
  const known = new Set(splitPath(inherited));
  const login = splitPath(loginShellPath ?? '');
  return login.every(entry => known.has(entry)) ? inherited : appendEnvPath(inherited, login);
}

/** Adds the loopback addresses to the hosts that are reached without a proxy. */
export function mergeNoProxyValue(...values: (string | undefined)[]): string {
  const entries = new Map<string, string>();
  for (const entry of [...values.flatMap(value => (value ?? '').split(',')), ...LOCAL_NO_PROXY_ENTRIES]) {
    const text = entry.trim();
    if (text && !entries.has(text.toLowerCase())) entries.set(text.toLowerCase(), text);
  }
  return [...entries.values()].join(',');
}

const PACKAGE_MANAGER_BIN = /[\\/](?:node_modules[\\/]\.bin|node-gyp-bin)[\\/]?$/;

/**
 * Removes what `npm start` has added. Otherwise the agent's `tsc` in the user's project would be that of this program.
 */
export function withoutPackageManagerRun(env: NodeJS.ProcessEnv): Record<string, string> {
  const kept = Object.entries(env).filter(
    (entry): entry is [string, string] => entry[1] !== undefined && entry[0] !== 'INIT_CWD' && !/^npm_/i.test(entry[0]),
  );
  const clean = Object.fromEntries(kept);
  if (clean.PATH === undefined || !('npm_lifecycle_event' in env || 'npm_execpath' in env)) return clean;
  const entries = splitPath(clean.PATH);
  const firstOwn = entries.findIndex(entry => !PACKAGE_MANAGER_BIN.test(entry));
  clean.PATH = entries.slice(Math.max(firstOwn, 0)).join(path.delimiter);
  return clean;
}

import { RUNTIME_STATE_DIR } from '@main/ground/constants';

/**
 * What archives leave out and a restore leaves alone. A name with a slash lies deeper, and one with a star stands for
 * all that begin like it.
 */
const LEFT_OUT = [
  // Belongs to this machine or to this run of the program.
  'shell',
  'logs',
  'backups',
  'runtimes',
  'cowork',
  'mcp-bridge',
  '.restore*',
  // Working directories.
  'web-workspaces',
  // Sign-ins: an old renewal token would end the present one.
  'codex',
  'openclaw/browser',
  `${RUNTIME_STATE_DIR}/auth-profiles.json`,
  // Made anew when it is missing.
  'openclaw/logs',
  'openclaw/commands',
  'openclaw/compile-cache',
  'openclaw/mcp-packages',
  `${RUNTIME_STATE_DIR}/bin`,
  `${RUNTIME_STATE_DIR}/gateway-port.json`,
  `${RUNTIME_STATE_DIR}/gateway-token`,
];

export const EXCLUDED_RELATIVE_PATHS = LEFT_OUT.filter(entry => entry.includes('/')).sort();
export const EXCLUDED_TOP_LEVEL_PREFIXES = LEFT_OUT.filter(entry => entry.endsWith('*'))
  .map(entry => entry.slice(0, -1))
  .sort();
export const EXCLUDED_TOP_LEVEL_NAMES = LEFT_OUT.filter(entry => !/[/*]/.test(entry)).sort();

/** The folders that hold something left out beside what is not, the deepest first. */
export const SHARED_FOLDERS = [...new Set(EXCLUDED_RELATIVE_PATHS.flatMap(parentsOf))].sort(
  (a, b) => b.length - a.length,
);

export const isSharedFolder = (relativePath: string) => SHARED_FOLDERS.includes(relativePath.toLowerCase());

/**
 * `relativePath` starts in the user data directory and has slashes on every system. Upper and lower case count as the
 * same, because they are on many disks: "Shell" in an archive would otherwise replace "shell".
 */
export function isExcluded(relativePath: string): boolean {
  const name = relativePath.toLowerCase();
  const top = name.split('/', 1)[0]!;
  return (
    EXCLUDED_TOP_LEVEL_NAMES.includes(top) ||
    EXCLUDED_TOP_LEVEL_PREFIXES.some(prefix => top.startsWith(prefix)) ||
    EXCLUDED_RELATIVE_PATHS.some(path => isAtOrBelow(name, path))
  );
}

function isAtOrBelow(path: string, folder: string): boolean {
  return path === folder || path.startsWith(`${folder}/`);
}

function parentsOf(relativePath: string): string[] {
  const segments = relativePath.split('/').slice(0, -1);
  return segments.map((_, index) => segments.slice(0, index + 1).join('/'));
}

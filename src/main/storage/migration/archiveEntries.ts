import type { ReadEntry } from 'tar';
import { CURRENT_ARCHIVE_ROOT } from './archiveFormat';

const ALLOWED_ENTRY_TYPES = ['File', 'OldFile', 'Directory'];

export const isFileEntry = ({ type }: Pick<ReadEntry, 'type'>) => type === 'File' || type === 'OldFile';

/** Returns the entry's path below the root of our archives. Throws for an entry that no archive of ours contains. */
export function locateEntry({ path, type }: Pick<ReadEntry, 'path' | 'type'>): string {
  const safePath = assertSafeArchiveEntryPath(path);
  if (!ALLOWED_ENTRY_TYPES.includes(type)) {
    throw new Error(`Backup archive contains an unsupported entry type: ${type}`);
  }
  if (safePath === CURRENT_ARCHIVE_ROOT) return '';
  if (safePath.startsWith(`${CURRENT_ARCHIVE_ROOT}/`)) return safePath.slice(CURRENT_ARCHIVE_ROOT.length + 1);
  throw new Error(`Backup archive does not contain Kelvra Vorlo Code user data: ${path}`);
}

/** Returns the path with slashes, and without any at its end. */
function assertSafeArchiveEntryPath(path: string): string {
  const normalized = normalizeArchiveEntryPath(path);
  if (!normalized || normalized.includes('\0')) {
    throw new Error('Backup archive contains an empty or invalid path.');
  }
  if (/^(\/|[a-z]:\/)/i.test(normalized)) throw new Error(`Backup archive contains an absolute path: ${path}`);
  if (normalized.split('/').includes('..')) {
    throw new Error(`Backup archive contains a parent-directory path: ${path}`);
  }
  return normalized;
}

function normalizeArchiveEntryPath(path: string): string {
  // A file name on Linux may contain a backslash, which would be part of a path on Windows.
  const slashed = process.platform === 'win32' ? path.replaceAll('\\', '/') : path;
  return slashed
    .replace(/^(\.\/+)+/, '')
    .replace(/(?<=[^/])\/+$/, '')
    .replace(/^\.$/, '');
}

import { randomBytes } from 'node:crypto';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { isAlive } from '@main/ground/isAlive';
import { t } from '../texts';

const PREFIX = 'crubelai-data-migration-';
/** What a file system needs besides the content of the files. */
const RESERVE_BYTES = 64 << 20;

/** The number of the process tells which ones were left behind when their process was killed. */
export function temporaryName(purpose = ''): string {
  return `${PREFIX}${purpose}${process.pid}-${randomBytes(6).toString('hex')}`;
}

export const isTemporary = (file: string) => path.basename(file).startsWith(PREFIX);

/** Removes what processes that have ended, or this one, left in these directories. */
export function removeTemporaryFiles(directories: string[], { ownToo = false } = {}): void {
  for (const directory of new Set([os.tmpdir(), ...directories])) {
    for (const name of listNames(directory)) {
      const owner = name.startsWith(PREFIX) && Number(name.match(/(\d+)-[\da-f]{12}(\.|$)/)?.[1]);
      if (!owner || (owner === process.pid ? !ownToo : isAlive(owner))) continue;
      try {
        fs.rmSync(path.join(directory, name), { recursive: true, force: true });
      } catch {
        // It belongs to another user of this computer.
      }
    }
  }
}

/**
 * Creates a private directory with room for this many bytes. Many systems keep their own temporary directory in memory,
 * so there are others to try.
 */
export function createTemporaryDirectory(purpose: string, bytes: number, otherPlaces: string[]): string {
  const places = [...new Set([os.tmpdir(), ...otherPlaces])];
  removeTemporaryFiles(places);
  const place = findRoom(bytes, places);
  const directory = path.join(place, temporaryName(purpose));
  fs.mkdirSync(directory, { mode: 0o700 });
  return directory;
}

/** Returns the first directory with room for this many bytes. */
export function findRoom(bytes: number, directories: string[]): string {
  const found = directories.find(directory => hasRoom(directory, bytes));
  if (found) return found;
  throw new Error(t('migrationNoRoom', { needed: formatBytes(bytes), folders: directories.join(', ') }));
}

function hasRoom(directory: string, bytes: number): boolean {
  try {
    const { bavail, bsize } = fs.statfsSync(directory);
    fs.accessSync(directory, fs.constants.W_OK);
    return bavail * bsize > bytes + RESERVE_BYTES;
  } catch {
    return false;
  }
}

function listNames(directory: string): string[] {
  try {
    return fs.readdirSync(directory);
  } catch {
    return [];
  }
}

function formatBytes(bytes: number): string {
  return bytes < 1 << 30 ? `${Math.ceil(bytes / (1 << 20))} MB` : `${(bytes / (1 << 30)).toFixed(1)} GB`;
}

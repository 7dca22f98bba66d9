import fs from 'node:fs';
import path from 'node:path';
import { isDirectory } from '@main/ground/files';

export interface Entry {
  /** With slashes on every system. */
  relativePath: string;
  absolutePath: string;
  stat: fs.Stats;
}

/** File systems only take note of a change's time this often. */
const CLOCK_MS = 20;

export type Exclude = (relativePath: string, absolutePath: string) => boolean;

/**
 * Lists the directories and regular files below a directory, each directory before what it holds. Links are neither
 * followed nor listed.
 */
export function* walk(root: string, exclude: Exclude = () => false, parent = ''): Generator<Entry> {
  if (!parent && !fs.lstatSync(root, { throwIfNoEntry: false })?.isDirectory()) return;
  for (const name of listNames(path.join(root, parent))) {
    const relativePath = parent ? `${parent}/${name}` : name;
    const absolutePath = path.join(root, relativePath);
    if (exclude(relativePath, absolutePath)) continue;
    // A running program may have removed it meanwhile.
    const stat = fs.lstatSync(absolutePath, { throwIfNoEntry: false });
    if (!stat?.isDirectory() && !stat?.isFile()) continue;
    yield { relativePath, absolutePath, stat };
    if (stat.isDirectory()) yield* walk(root, exclude, relativePath);
  }
}

function listNames(directory: string): string[] {
  try {
    return fs.readdirSync(directory);
  } catch (error) {
    if (isDirectory(directory)) throw error;
    // A running program has removed it meanwhile.
    return [];
  }
}

export function copyDirectorySync(source: string, target: string, exclude?: Exclude): void {
  for (const entry of walk(source, exclude)) copyEntry(entry, path.join(target, entry.relativePath));
}

/** Copies what has changed since the last copy. Returns whether there was anything. */
export function copyChangesSync(source: string, target: string, exclude?: Exclude): boolean {
  const present = new Set<string>();
  let hasChanged = false;
  for (const entry of walk(source, exclude)) {
    const copy = path.join(target, entry.relativePath);
    present.add(entry.relativePath);
    const copied = fs.lstatSync(copy, { throwIfNoEntry: false });
    if (copied && isSame(copied, entry.stat)) continue;
    hasChanged = true;
    fs.rmSync(copy, { recursive: true, force: true });
    copyEntry(entry, copy);
  }
  for (const { relativePath, absolutePath } of [...walk(target)]) {
    if (present.has(relativePath)) continue;
    hasChanged = true;
    fs.rmSync(absolutePath, { recursive: true, force: true });
  }
  return hasChanged;
}

/** Whether nothing has changed since the copy was made. */
export function isSame(copied: fs.Stats, source: fs.Stats): boolean {
  if (source.isDirectory() || copied.isDirectory()) return source.isDirectory() && copied.isDirectory();
  // Two changes shortly after one another can have the same time.
  if (copied.ctimeMs - source.mtimeMs < CLOCK_MS) return false;
  // Setting the time of a copy can lose fractions of a millisecond.
  return copied.size === source.size && Math.abs(copied.mtimeMs - source.mtimeMs) < 1;
}

function copyEntry({ absolutePath, stat }: Entry, copy: string): void {
  if (stat.isDirectory()) fs.mkdirSync(copy, { recursive: true, mode: (stat.mode & 0o777) | 0o700 });
  else copyFile(absolutePath, copy, stat);
}

function copyFile(source: string, target: string, { atimeMs, mtimeMs }: fs.Stats): void {
  try {
    // Takes no time and no room where the file system can share the content.
    fs.copyFileSync(source, target, fs.constants.COPYFILE_FICLONE);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT' && !fs.existsSync(source)) return;
    throw error;
  }
  fs.utimesSync(target, atimeMs / 1000, mtimeMs / 1000);
}

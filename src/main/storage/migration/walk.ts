import fs from 'node:fs';
import path from 'node:path';

export interface Entry {
  /** With slashes on every system. */
  relativePath: string;
  absolutePath: string;
  stat: fs.Stats;
}

type Exclude = (relativePath: string, absolutePath: string) => boolean;

/**
 * Lists the directories and regular files below a directory, each directory before what it holds. Links are neither
 * followed nor listed.
 */
export function* walk(root: string, exclude: Exclude = () => false, parent = ''): Generator<Entry> {
  if (!parent && !fs.lstatSync(root, { throwIfNoEntry: false })?.isDirectory()) return;
  for (const name of fs.readdirSync(path.join(root, parent))) {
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

export function copyDirectorySync(source: string, target: string, exclude?: Exclude): void {
  for (const { relativePath, absolutePath, stat } of walk(source, exclude)) {
    const copy = path.join(target, relativePath);
    if (stat.isDirectory()) makeDirectory(copy, stat);
    else copyFile(absolutePath, copy, stat);
  }
}

/** Copies the changes that were made while `copyDirectorySync` was at work. */
export function copyChangesSync(source: string, target: string, exclude?: Exclude): void {
  const present = new Set<string>();
  for (const { relativePath, absolutePath, stat } of walk(source, exclude)) {
    const copy = path.join(target, relativePath);
    present.add(relativePath);
    const copied = fs.lstatSync(copy, { throwIfNoEntry: false });
    if (copied && isSame(copied, stat)) continue;
    fs.rmSync(copy, { recursive: true, force: true });
    if (stat.isDirectory()) makeDirectory(copy, stat);
    else copyFile(absolutePath, copy, stat);
  }
  for (const { relativePath, absolutePath } of [...walk(target)]) {
    if (!present.has(relativePath)) fs.rmSync(absolutePath, { recursive: true, force: true });
  }
}

function isSame(copied: fs.Stats, source: fs.Stats): boolean {
  if (source.isDirectory() || copied.isDirectory()) return source.isDirectory() && copied.isDirectory();
  // Setting the time of a copy can lose fractions of a millisecond.
  return copied.size === source.size && Math.abs(copied.mtimeMs - source.mtimeMs) < 1;
}

function makeDirectory(directory: string, { mode }: fs.Stats): void {
  fs.mkdirSync(directory, { recursive: true, mode: (mode & 0o777) | 0o700 });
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

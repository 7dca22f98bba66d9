/*
 * Lists and creates folders for the file dialogs, and finds the places and the path that they
 * begin with. A wanted path may be a folder, a file or a name not yet in use; the latter two lead
 * to the folder around them. Listing and creating throw on failure, while the starting path falls
 * back to the home directory.
 */
import { existsSync } from 'node:fs';
import { mkdir, readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join, parse, resolve } from 'node:path';
import type { DialogTexts, FolderEntry, FolderListing, Place } from '../wire';

export async function listFolder(wanted: string): Promise<FolderListing> {
  // `~` and `~/a` mean the home directory, but `~ab` is an ordinary name.
  const path = resolve(wanted.replace(/^~(?=$|[\\/])/, homedir()));
  if (!(await isFolder(path))) {
    const folder = dirname(path);
    // Past this check the parent is a folder, so the call below goes one level deep: `/a/new.txt`
    // lists `/a` with `named` set to `new.txt`.
    if (!(await isFolder(folder))) throw new Error(`${folder} is no folder.`);
    return { ...(await listFolder(folder)), named: basename(path) };
  }
  const names = await readdir(path);
  const entries = await Promise.all(names.map(name => describe(join(path, name), name)));
  // The root is its own `dirname`; that is how the top is recognised.
  const parent = dirname(path);
  return { path, parent: parent === path ? undefined : parent, entries: sortEntries(entries.filter(isThere)) };
}

export async function createFolder(parent: string, name: string): Promise<string> {
  // A name with a separator differs from its `basename`, so `../out` is refused. `..` equals its
  // own and needs the explicit test.
  if (name !== basename(name) || !name.trim() || name === '..' || name === '.')
    throw new Error(`“${name}” is no name for a folder.`);
  const path = join(parent, name);
  // Not recursive, so that a name already taken fails instead of passing as created.
  await mkdir(path);
  return path;
}

export function findPlaces(texts: DialogTexts, downloads: string): Place[] {
  const home = homedir();
  const places: Place[] = [
    { name: texts.home!, path: home },
    { name: texts.desktop!, path: join(home, 'Desktop') },
    { name: texts.documents!, path: join(home, 'Documents') },
    { name: texts.downloads!, path: downloads },
    { name: texts.computer!, path: parse(home).root },
  ];
  return places.filter(({ path }) => existsSync(path));
}

/** Returns the path that a dialog starts with. The proposed name of a file stays if its folder does not exist. */
export function startOf(path: string | undefined, isSaving = false): string {
  if (!path || !isAbsolute(path)) return homedir();
  // Only the folder has to exist; the last part may be the name of a new file.
  if (existsSync(dirname(path))) return path;
  return isSaving ? join(homedir(), basename(path)) : homedir();
}

async function isFolder(path: string): Promise<boolean> {
  const found = await stat(path).catch(() => undefined);
  return found?.isDirectory() ?? false;
}

async function describe(path: string, name: string): Promise<FolderEntry | undefined> {
  const found = await stat(path).catch(() => undefined); // a link to nowhere is left out
  return found && { name, path, isFolder: found.isDirectory(), size: found.size, modified: found.mtimeMs };
}

const isThere = (entry: FolderEntry | undefined): entry is FolderEntry => entry !== undefined;

const names = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

function sortEntries(entries: FolderEntry[]): FolderEntry[] {
  // If only b is a folder, the difference is 1 and b goes first. Two of a kind give 0, and the
  // names decide.
  return entries.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || names.compare(a.name, b.name));
}

/*
 * Turns error codes of the file system into sentences for the model. A missing file gets the most
 * help: a broken link is told apart from a missing name, and similar names in the same directory
 * are offered.
 */
import { readdir, readlink } from 'node:fs/promises';
import { basename, dirname, parse } from 'node:path';

const REASONS: Record<string, string> = {
  EACCES: 'permission denied',
  EPERM: 'not permitted',
  ENOTDIR: 'a part of the path is a file, not a directory',
  EISDIR: 'it is a directory',
  ELOOP: 'its links lead in a circle',
  ENAMETOOLONG: 'the name is too long',
  ENOSPC: 'the disk is full',
  EROFS: 'the disk is read-only',
};

/** Explains an error of the file system to the model. */
export async function fileFailure(error: NodeJS.ErrnoException, path: string, shown: string): Promise<string> {
  if (error.code === 'ENOENT') {
    // `readlink` fails if the path is no link or does not exist at all; both go on to the search
    // for similar names.
    const target = await readlink(path).catch(() => undefined);
    if (target) return `${shown} is a link to ${target}, which does not exist.`;
    return `There is no ${shown}.${await similar(path)}`;
  }
  const reason = REASONS[error.code ?? ''];
  // Errors without a known code, such as an abort, are passed on to the caller.
  if (!reason) throw error;
  return `${shown}: ${reason}.`;
}

/** Suggests files with a similar name. */
async function similar(path: string): Promise<string> {
  const names = await readdir(dirname(path)).catch(() => undefined);
  if (!names) return ` The directory ${dirname(path)} does not exist either.`;
  const stem = (name: string) => parse(name).name.toLowerCase();
  const wanted = stem(basename(path));
  // For 'src/a.js' the stem is 'a', which finds 'a.ts'.
  const near = names.filter(name => stem(name) === wanted || stem(name).includes(wanted)).slice(0, 5);
  return near.length ? ` Did you mean ${near.join(', ')}?` : '';
}

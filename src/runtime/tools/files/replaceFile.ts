import { randomBytes } from 'node:crypto';
import { constants, type Stats } from 'node:fs';
import { access, chmod, chown, mkdir, open, readlink, realpath, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';

/** The file itself when `path` is a link to it; also for a file that is not there yet. */
export async function targetOf(path: string): Promise<string> {
  try {
    return await realpath(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
  const link = await readlink(path).catch(() => undefined);
  return link === undefined ? path : targetOf(resolve(await realpath(dirname(path)), link));
}

/**
 * Puts `text` in the file's place at once: nobody ever reads half of it, and a crash leaves the old or the new one.
 * Mode and owner stay.
 */
export async function replaceFile(file: string, text: string): Promise<Stats> {
  const before = await stat(file).catch(() => undefined);
  // A rename would get past the write protection of the file itself.
  if (before) await access(file, constants.W_OK);
  else await mkdir(dirname(file), { recursive: true });

  const fresh = join(dirname(file), `.${basename(file).slice(0, 100)}.${randomBytes(4).toString('hex')}.tmp`);
  try {
    const handle = await open(fresh, 'wx');
    try {
      await handle.writeFile(text);
      await handle.datasync();
    } finally {
      await handle.close();
    }
    if (before) {
      await chown(fresh, before.uid, before.gid).catch(() => {});
      await chmod(fresh, before.mode);
    }
    await rename(fresh, file);
  } catch (error) {
    await rm(fresh, { force: true });
    throw error;
  }
  return stat(file);
}

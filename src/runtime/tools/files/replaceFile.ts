import { randomBytes } from 'node:crypto';
import { constants, type Stats } from 'node:fs';
import { access, chmod, chown, mkdir, open, readlink, realpath, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';

/** Follows links, also to files that don't exist yet. */
export async function targetOf(path: string): Promise<string> {
  try {
    return await realpath(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
  const link = await readlink(path).catch(() => undefined);
  return link === undefined ? path : targetOf(resolve(await realpath(dirname(path)), link));
}

/** Replaces the file in one step, so that neither a reader nor a crash ever sees half of it. Keeps mode and owner. */
export async function replaceFile(file: string, text: string): Promise<Stats> {
  const before = await stat(file).catch(() => undefined);
  // A rename would ignore the file's write protection.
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

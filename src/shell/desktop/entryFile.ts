import { mkdir, readFile, unlink, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';

/** Returns whether the file had another content, or did not exist. */
export async function writeIfChanged(file: string, text: string): Promise<boolean> {
  if ((await readFile(file, 'utf8').catch(() => undefined)) === text) return false;
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, text);
  return true;
}

export async function removeIfPresent(file: string): Promise<void> {
  // `rm` would report the refusal of a read-only folder as something else.
  await unlink(file).catch(error => {
    if (error.code !== 'ENOENT') throw error;
  });
}

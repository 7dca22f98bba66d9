import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { RunCommand } from '@main/ground/runCommand';
import { regularFile } from './readFiles';

const THUMBNAIL_TIMEOUT_MS = 20_000;

/** Returns an image of the first page, created by macOS. */
export async function generateThumbnail(filePath: unknown, run: RunCommand, platform = process.platform) {
  const { file } = await regularFile(filePath);
  if (platform !== 'darwin') throw new Error('Thumbnail generation only supported on macOS');
  // Each request uses its own folder, because two files with the same name would overwrite each other's image.
  const parent = path.join(os.tmpdir(), 'crubelai-thumbnails');
  await fs.promises.mkdir(parent, { recursive: true });
  const directory = await fs.promises.mkdtemp(path.join(parent, 'thumbnail-'));
  try {
    await run('qlmanage', ['-t', '-s', '1200', '-o', directory, file], { timeoutMs: THUMBNAIL_TIMEOUT_MS });
    const picture = await fs.promises.readFile(path.join(directory, `${path.basename(file)}.png`));
    return { dataUrl: `data:image/png;base64,${picture.toString('base64')}` };
  } finally {
    await fs.promises.rm(directory, { recursive: true, force: true }).catch(() => {});
  }
}

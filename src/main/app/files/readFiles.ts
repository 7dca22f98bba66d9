import fs from 'node:fs';
import path from 'node:path';
import { mimeTypeOf } from './mimeTypes';

const MIB = 1024 * 1024;
/** Higher than the limit for images, so that a slightly larger one is refused with the right message. */
const DATA_URL_READ_CAP = 64 * MIB;
export const TEXT_READ_CAP = 2 * MIB;

export function tooLarge(cap: number) {
  return new Error(`File too large (max ${Math.floor(cap / MIB)}MB)`);
}

/** Returns absolute path and size. Throws if it is not a regular file. */
export async function regularFile(filePath: unknown): Promise<{ file: string; size: number }> {
  if (typeof filePath !== 'string' || !filePath.trim()) throw new Error('Missing file path');
  const file = path.resolve(filePath.trim());
  const stat = await fs.promises.stat(file);
  if (!stat.isFile()) throw new Error('Not a file');
  return { file, size: stat.size };
}

export async function readFileAsDataUrl(filePath: unknown) {
  const { file, size } = await regularFile(filePath);
  if (size > DATA_URL_READ_CAP) throw tooLarge(DATA_URL_READ_CAP);
  const bytes = await fs.promises.readFile(file);
  return { dataUrl: `data:${mimeTypeOf(file)};base64,${bytes.toString('base64')}` };
}

/** Returns the beginning of a file, up to the limit. */
export async function readTextFile(filePath: unknown) {
  const { file, size } = await regularFile(filePath);
  const handle = await fs.promises.open(file);
  try {
    const buffer = Buffer.alloc(Math.min(size, TEXT_READ_CAP));
    const { bytesRead } = await handle.read(buffer, 0, buffer.length, 0);
    const content = buffer.toString('utf8', 0, bytesRead);
    return { content, size, readBytes: bytesRead, truncated: size > TEXT_READ_CAP };
  } finally {
    await handle.close();
  }
}

export async function statFile(filePath: unknown) {
  if (typeof filePath !== 'string' || !filePath.trim()) throw new Error('Missing file path');
  const stat = await fs.promises.stat(path.resolve(filePath.trim()));
  return { isFile: stat.isFile(), isDirectory: stat.isDirectory() };
}

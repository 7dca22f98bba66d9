/*
 * Writes image bytes under a random name and returns a block that points to the file instead of
 * carrying the data.
 */
import { randomUUID } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { ImageBlock } from '@shared/runtime';
import { PRIVATE_DIR, replaceFile } from '../sessions/files';

/** Saves an image beside the session's transcript. Messages refer to its path. */
export function storeImage(dir: string, name: string, mimeType: string, data: Uint8Array): ImageBlock {
  mkdirSync(dir, { recursive: true, mode: PRIVATE_DIR });
  // `image/svg+xml` gives `svg`; a type that does not match gives `bin`.
  const ending = /^image\/([a-z0-9]+)/.exec(mimeType)?.[1] ?? 'bin';
  const path = join(dir, `${randomUUID()}.${ending}`);
  replaceFile(path, data);
  return { type: 'image', name, mimeType, path };
}

import { createHash, type Hash } from 'node:crypto';
import fs from 'node:fs';

const CHUNK_BYTES = 1 << 20;

export function sha256(text: string): string {
  return createHash('sha256').update(text).digest('hex');
}

export function sha256OfFile(file: string): string {
  const hash = createHash('sha256');
  addFile(hash, file);
  return hash.digest('hex');
}

/** Reads piece by piece, because the file may be larger than the memory. `chunk` can be shared by many files. */
export function addFile(hash: Hash, file: string, chunk = createChunk()): void {
  const descriptor = fs.openSync(file, 'r');
  try {
    for (;;) {
      const length = fs.readSync(descriptor, chunk);
      if (length === 0) return;
      hash.update(chunk.subarray(0, length));
    }
  } finally {
    fs.closeSync(descriptor);
  }
}

export const createChunk = () => Buffer.allocUnsafe(CHUNK_BYTES);

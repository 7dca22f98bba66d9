import { type FileHandle, open } from 'node:fs/promises';

const CHUNK_BYTES = 1024 * 1024;
const LINE_FEED = 10;

/**
 * Returns at most `most` bytes from line `from` on, counted from 1. Reads in chunks to save memory. The result is empty
 * if there are fewer lines.
 */
export async function bytesFromLine(path: string, from: number, most: number, stopped: AbortSignal): Promise<Buffer> {
  const handle = await open(path);
  try {
    const position = await startOfLine(handle, from, stopped);
    const wanted = Buffer.alloc(most);
    const { bytesRead } = await handle.read(wanted, 0, most, position);
    return wanted.subarray(0, bytesRead);
  } finally {
    await handle.close();
  }
}

async function startOfLine(handle: FileHandle, line: number, stopped: AbortSignal): Promise<number> {
  let toSkip = line - 1;
  let position = 0;
  if (!toSkip) return position;
  const chunk = Buffer.alloc(CHUNK_BYTES);
  while (toSkip > 0) {
    stopped.throwIfAborted();
    const { bytesRead } = await handle.read(chunk, 0, CHUNK_BYTES, position);
    if (!bytesRead) return position;
    let at = 0;
    while (toSkip > 0) {
      const lineFeed = chunk.indexOf(LINE_FEED, at);
      if (lineFeed < 0 || lineFeed >= bytesRead) {
        at = bytesRead;
        break;
      }
      at = lineFeed + 1;
      toSkip--;
    }
    position += at;
  }
  return position;
}

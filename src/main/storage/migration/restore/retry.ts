import fs from 'node:fs';
import path from 'node:path';
import { blockThread } from '@main/ground/blockThread';
import { errorText } from '@shared/errorText';
import { walk } from '../walk';

const SQLITE_REPLACE_RETRY_DELAYS_MS = [50, 100, 200, 400, 800, 1_600];
/** On Windows, a virus scanner may hold a file for a moment. */
const RETRYABLE = ['EBUSY', 'EPERM', 'EACCES', 'ENOTEMPTY'];

/** Blocks the thread between the attempts. */
function retryFileSystemOperationSync(name: string, operation: () => void): void {
  for (const delay of [...SQLITE_REPLACE_RETRY_DELAYS_MS, undefined]) {
    try {
      operation();
      return;
    } catch (error) {
      const isRetryable = RETRYABLE.includes((error as NodeJS.ErrnoException).code ?? '');
      if (!isRetryable || delay === undefined) throw new Error(`${name} failed: ${errorText(error)}`);
      blockThread(delay);
    }
  }
}

export function removePathWithRetrySync(target: string): void {
  retryFileSystemOperationSync(`Remove ${path.basename(target)}`, () => {
    try {
      fs.rmSync(target, { recursive: true, force: true });
    } catch (error) {
      allowRemoval(target);
      throw error;
    }
  });
}

/** Package managers such as Go's write directories that nothing can be removed from. */
function allowRemoval(target: string): void {
  for (const { absolutePath, stat } of walk(target)) {
    if (stat.isDirectory()) fs.chmodSync(absolutePath, 0o700);
  }
}

/** Creates the target's directory if necessary. */
export function moveWithRetrySync(source: string, target: string): void {
  fs.mkdirSync(path.dirname(target), { recursive: true });
  retryFileSystemOperationSync(`Replace ${path.basename(target)}`, () => fs.renameSync(source, target));
}

import { watch } from 'node:fs';
import { basename, dirname } from 'node:path';
import { log } from './log';

/**
 * Calls `changed` when a file may have changed, until the answer is called. The file is replaced by rename, so its
 * directory is what can be watched. A system that has no watch left to give is no reason to fail.
 */
export function watchFile(path: string, changed: () => void): () => void {
  const lost = (error: Error) => log('files', `changes by others go unnoticed: ${error.message}`);
  try {
    const watcher = watch(dirname(path), (_event, name) => {
      if (name === null || name === basename(path)) changed();
    });
    watcher.on('error', lost);
    return () => watcher.close();
  } catch (error) {
    lost(error as Error);
    return () => {};
  }
}

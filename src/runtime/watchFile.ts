import { watch } from 'node:fs';
import { basename, dirname } from 'node:path';
import { log } from './log';

/**
 * Calls `changed` when the file may have changed. Returns a function that ends this. Watches the directory, because the
 * file is replaced by renaming. Does nothing if the system has no watches left.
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

import fs from 'node:fs';
import path from 'node:path';
import type { MainBridge } from '@main/bridge';
import { artifact } from '@shared/artifacts/bridge';

const SETTLE_MS = 300;

interface Watch {
  watcher: fs.FSWatcher;
  timer?: NodeJS.Timeout;
}

/**
 * Watches files for changes. Each path is watched only once for all windows, by way of its folder: many programs save by
 * replacing a file, and one that was deleted may come back.
 */
export class FileWatches {
  private readonly watches = new Map<string, Watch>();

  constructor(private readonly changed: (filePath: string) => void) {}

  watch(filePath: string) {
    if (this.watches.has(filePath)) return;
    try {
      const { dir, base } = path.parse(followLinks(filePath));
      const watch: Watch = { watcher: fs.watch(dir) };
      this.watches.set(filePath, watch);
      watch.watcher.on('error', () => this.unwatch(filePath));
      watch.watcher.on('change', (_event, name) => {
        // Some file systems spell a name in another way than the one who wrote it.
        if (name && String(name).normalize() !== base.normalize()) return;
        clearTimeout(watch.timer);
        watch.timer = setTimeout(() => this.changed(filePath), SETTLE_MS);
      });
    } catch {
      // Files in missing or unreadable folders are not watched.
    }
  }

  unwatch(filePath: string) {
    const watch = this.watches.get(filePath);
    if (!watch) return;
    this.watches.delete(filePath);
    clearTimeout(watch.timer);
    watch.watcher.close();
  }
}

function followLinks(filePath: string): string {
  try {
    return fs.realpathSync(filePath);
  } catch {
    return filePath;
  }
}

export function registerFileWatchRequests({ answer, publish }: MainBridge) {
  const watches = new FileWatches(filePath => publish(artifact.onFileChanged, { filePath }));
  answer(artifact.watchFile, filePath => watches.watch(filePath));
  answer(artifact.unwatchFile, filePath => watches.unwatch(filePath));
}

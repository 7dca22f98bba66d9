import fs from 'node:fs';
import type { MainBridge } from '@main/bridge';
import { artifact } from '@shared/artifacts/bridge';

const SETTLE_MS = 300;

interface Watch {
  watcher: fs.FSWatcher;
  /** The file was moved or replaced, so the watcher may be watching the old one. */
  stale: boolean;
  timer?: NodeJS.Timeout;
}

/** Watches files for changes. Each path is watched only once for all windows. */
export class FileWatches {
  private readonly watches = new Map<string, Watch>();

  constructor(private readonly changed: (filePath: string) => void) {}

  watch(filePath: string) {
    if (this.watches.has(filePath)) return;
    try {
      const watch: Watch = { watcher: fs.watch(filePath), stale: false };
      this.watches.set(filePath, watch);
      watch.watcher.on('error', () => this.unwatch(filePath));
      watch.watcher.on('change', event => {
        watch.stale ||= event === 'rename';
        clearTimeout(watch.timer);
        watch.timer = setTimeout(() => this.settle(filePath, watch), SETTLE_MS);
      });
    } catch {
      // Missing or unreadable files are not watched.
    }
  }

  unwatch(filePath: string) {
    const watch = this.watches.get(filePath);
    if (!watch) return;
    this.watches.delete(filePath);
    clearTimeout(watch.timer);
    watch.watcher.close();
  }

  /** Many programs save by replacing the file. Watch the new one then. */
  private settle(filePath: string, watch: Watch) {
    if (watch.stale) {
      this.unwatch(filePath);
      if (!fs.existsSync(filePath)) return;
      this.watch(filePath);
    }
    this.changed(filePath);
  }
}

export function registerFileWatchRequests({ answer, publish }: MainBridge) {
  const watches = new FileWatches(filePath => publish(artifact.onFileChanged, { filePath }));
  answer(artifact.watchFile, filePath => watches.watch(filePath));
  answer(artifact.unwatchFile, filePath => watches.unwatch(filePath));
}

import fs from 'node:fs';
import path from 'node:path';
import type { MainBridge } from '@main/bridge';
import { artifact } from '@shared/artifacts/bridge';

const SETTLE_MS = 300;

interface Watch {
  watcher?: fs.FSWatcher;
  timer?: NodeJS.Timeout;
}

/**
 * Watches files for changes. Each path is watched only once for all windows, by way of its folder: many programs save by
 * replacing a file, and one that was deleted may come back. Builds delete even the folder, so then the one above it is
 * watched.
 */
export class FileWatches {
  private readonly watches = new Map<string, Watch>();

  constructor(private readonly changed: (filePath: string) => void) {}

  watch(filePath: string) {
    if (this.watches.has(filePath)) return;
    const watch: Watch = {};
    this.watches.set(filePath, watch);
    this.follow(filePath, watch);
  }

  private follow(filePath: string, watch: Watch) {
    watch.watcher?.close();
    watch.watcher = undefined;
    const file = followLinks(filePath);
    const folder = findFolder(file);
    const [next = ''] = path.relative(folder, file).split(path.sep);
    // A folder that goes tells its own name. Some file systems spell names in another way than the one who wrote them.
    const names = [next, path.basename(folder)].map(name => name.normalize());
    const settle = () => {
      clearTimeout(watch.timer);
      watch.timer = setTimeout(() => {
        this.follow(filePath, watch);
        this.changed(filePath);
      }, SETTLE_MS);
    };
    try {
      watch.watcher = fs.watch(folder);
      watch.watcher.on('error', () => (fs.existsSync(folder) ? this.unwatch(filePath) : settle()));
      watch.watcher.on('change', (_event, name) => {
        if (!name || names.includes(String(name).normalize())) settle();
      });
    } catch {
      // Files in unreadable folders are not watched.
    }
  }

  unwatch(filePath: string) {
    const watch = this.watches.get(filePath);
    if (!watch) return;
    this.watches.delete(filePath);
    clearTimeout(watch.timer);
    watch.watcher?.close();
  }
}

function followLinks(filePath: string): string {
  try {
    return fs.realpathSync(filePath);
  } catch {
    return filePath;
  }
}

/** The folder of a file, or the nearest one above it that is there. */
function findFolder(filePath: string): string {
  const folder = path.dirname(filePath);
  return fs.existsSync(folder) || folder === filePath ? folder : findFolder(folder);
}

export function registerFileWatchRequests({ answer, publish }: MainBridge) {
  const watches = new FileWatches(filePath => publish(artifact.onFileChanged, { filePath }));
  answer(artifact.watchFile, filePath => watches.watch(filePath));
  answer(artifact.unwatchFile, filePath => watches.unwatch(filePath));
}

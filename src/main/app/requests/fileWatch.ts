/*
 * Lets the window start and stop watching files; one shared FileWatches holds the watches and
 * publishes the path when a file changes.
 */
import type { MainBridge } from '@main/bridge';
import { artifact } from '@shared/artifacts/bridge';
import { FileWatches } from '../files/fileWatches';

export function registerFileWatchRequests({ answer, publish }: MainBridge) {
  const watches = new FileWatches(filePath => publish(artifact.onFileChanged, { filePath }));
  answer(artifact.watchFile, filePath => watches.watch(filePath));
  answer(artifact.unwatchFile, filePath => watches.unwatch(filePath));
}

import type { MainBridge } from '../../bridge';
import { FileWatches } from '../files/fileWatches';

export function registerFileWatchRequests({ registerHandler, sendToWindows }: MainBridge) {
  const watches = new FileWatches(filePath => sendToWindows('artifact:file:changed', { filePath }));
  registerHandler('artifact:watchFile', (_event, filePath) => watches.watch(filePath));
  registerHandler('artifact:unwatchFile', (_event, filePath) => watches.unwatch(filePath));
}

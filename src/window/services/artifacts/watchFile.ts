/** The main process watches a path once, however many want to know of it. */
const listenersByPath = new Map<string, Set<() => void>>();

/** Calls back after each change of a file, also when it goes or comes back. Returns what ends that. */
export function watchFile(filePath: string, onChange: () => void): () => void {
  const { artifact } = window.desktopBridge;
  const listeners = listenersByPath.get(filePath) ?? new Set();
  if (listeners.size === 0) artifact.watchFile(filePath);
  listenersByPath.set(filePath, listeners.add(onChange));
  const unsubscribe = artifact.onFileChanged(changed => {
    if (changed.filePath === filePath) onChange();
  });
  return () => {
    unsubscribe();
    listeners.delete(onChange);
    if (listeners.size > 0) return;
    listenersByPath.delete(filePath);
    artifact.unwatchFile(filePath);
  };
}

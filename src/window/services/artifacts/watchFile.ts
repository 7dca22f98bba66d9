/** The main process watches a path once, however many want to know of it. */
const watchers = new Map<string, number>();

/** Calls back after each change of a file, also when it goes or comes back. Returns what ends that. */
export function watchFile(filePath: string, onChange: () => void): () => void {
  const { artifact } = window.desktopBridge;
  const count = (change: 1 | -1) => {
    const next = (watchers.get(filePath) ?? 0) + change;
    watchers.set(filePath, next);
    return next;
  };
  if (count(1) === 1) artifact.watchFile(filePath);
  const unsubscribe = artifact.onFileChanged(changed => {
    if (changed.filePath === filePath) onChange();
  });
  return () => {
    unsubscribe();
    if (count(-1) > 0) return;
    watchers.delete(filePath);
    artifact.unwatchFile(filePath);
  };
}

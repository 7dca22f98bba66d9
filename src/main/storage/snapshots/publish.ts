import fs from 'node:fs';

/**
 * Replaces the previous snapshot. The old one is kept until the new one is in place, so that there is always one to
 * restore. Removing a large file takes a while, so the main process doesn't wait for it.
 */
export async function publishBackupFile(draft: string, published: string): Promise<void> {
  const previous = previousPath(published);
  if (!fs.existsSync(published)) {
    fs.renameSync(draft, published);
    await fs.promises.rm(previous, { force: true });
    return;
  }
  await fs.promises.rm(previous, { force: true });
  fs.renameSync(published, previous);
  try {
    fs.renameSync(draft, published);
  } catch (error) {
    takeBack(previous, published);
    throw error;
  }
  await fs.promises.rm(previous, { force: true });
}

/** Returns the file to restore from, or undefined if there is none. */
export function resolveBackupRestorePath(published: string): string | undefined {
  return [published, previousPath(published)].find(file => fs.existsSync(file));
}

function previousPath(published: string): string {
  return `${published}.previous`;
}

function takeBack(previous: string, published: string): void {
  if (fs.existsSync(published) || !fs.existsSync(previous)) return;
  try {
    fs.renameSync(previous, published);
  } catch (error) {
    console.error('[SqliteBackup] Failed to restore previous backup after publish error:', error);
  }
}

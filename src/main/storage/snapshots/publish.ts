import fs from 'node:fs';

/**
 * Puts a finished snapshot in the place of the previous one. The previous one waits beside it until the new one stands,
 * so at every moment one of the two can be restored.
 */
export function publishBackupFile(draft: string, published: string): void {
  const previous = previousPath(published);
  if (!fs.existsSync(published)) {
    fs.renameSync(draft, published);
    fs.rmSync(previous, { force: true });
    return;
  }
  fs.rmSync(previous, { force: true });
  fs.renameSync(published, previous);
  try {
    fs.renameSync(draft, published);
  } catch (error) {
    takeBack(previous, published);
    throw error;
  }
  fs.rmSync(previous, { force: true });
}

/** The file to restore a snapshot from, or nothing when neither it nor its predecessor is there. */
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

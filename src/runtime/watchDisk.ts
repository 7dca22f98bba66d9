import { stat } from 'node:fs/promises';

const CHECK_MS = 5_000;
const LONGEST_WAIT_MS = 60_000;

/**
 * Detects that the file system no longer responds. Node has few threads for files, and reads that never return, for
 * example from a lost network drive, block all of them. Counts checks instead of seconds, because there are none while
 * the computer sleeps.
 */
export function watchDisk(folder: string, silent: () => void, look: (path: string) => Promise<unknown> = stat) {
  let missed = 0;
  let isAsking = false;
  const checking = setInterval(() => {
    if (isAsking) {
      missed++;
      if (missed * CHECK_MS < LONGEST_WAIT_MS) return;
      clearInterval(checking);
      silent();
      return;
    }
    missed = 0;
    isAsking = true;
    const answered = () => {
      isAsking = false;
    };
    look(folder).then(answered, answered);
  }, CHECK_MS);
}

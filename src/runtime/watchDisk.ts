import { stat } from 'node:fs/promises';

const CHECK_MS = 5_000;
const LONGEST_WAIT_MS = 60_000;

/**
 * Tells when the file system has fallen silent. Node has few threads for files, and reads that never return, from a
 * dead network share say, keep them all. Checks are counted, not seconds: while the machine sleeps there are none.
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

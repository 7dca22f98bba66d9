import type { Shell } from '@shell/types';
import type { Lifecycle } from './lifecycle';
import type { StopList } from './stop';

/** Whatever ends the process, runs the same ordered shut-down. The exit code is always 0. */
export function endInOrder(shell: Shell, lifecycle: Lifecycle, stopList: StopList) {
  let isCleanupFinished = false;

  async function cleanUpAndExit() {
    lifecycle.isQuitting = true;
    await stopList.run('quit');
    isCleanupFinished = true;
    shell.app.exit(0);
  }

  shell.app.on('quit', cancel => {
    // A restore ends the program itself.
    if (lifecycle.isDataMigrationRestoreInProgress) return cancel();
    if (isCleanupFinished) return;
    cancel();
    if (!lifecycle.isQuitting) void cleanUpAndExit();
  });

  // Each signal is handled once, so that a second Ctrl+C can end a shut-down that hangs. SIGHUP is sent when the
  // terminal is closed.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.once(signal, () => {
      if (lifecycle.isQuitting) return;
      console.log(`[Main] Received ${signal}, running cleanup before exit...`);
      void cleanUpAndExit();
    });
  }

  shell.app.on('allWindowsClosed', () => {
    if (lifecycle.isDataMigrationRestoreInProgress || process.platform === 'darwin') return;
    shell.app.quit();
  });
}

import type { Shell } from '@shell/types';
import type { Lifecycle } from './lifecycle';
import type { StopList } from './stop';

/** Whatever ends the process, runs the same ordered shut-down. The exit code is always 0. */
export function endInOrder(shell: Shell, lifecycle: Lifecycle, stopList: StopList) {
  async function cleanUpAndExit() {
    lifecycle.isCleanupInProgress = true;
    lifecycle.isQuitting = true;
    await stopList.run('quit');
    lifecycle.isCleanupFinished = true;
    lifecycle.isCleanupInProgress = false;
    shell.app.exit(0);
  }

  shell.app.on('quit', cancel => {
    // A restore ends the program itself.
    if (lifecycle.isDataMigrationRestoreInProgress) return cancel();
    if (lifecycle.isCleanupFinished) return;
    cancel();
    if (!lifecycle.isCleanupInProgress) void cleanUpAndExit();
  });

  // Each signal is handled once, so that a second Ctrl+C can end a shut-down that hangs. SIGHUP is sent when the
  // terminal is closed.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.once(signal, () => {
      if (lifecycle.isCleanupFinished || lifecycle.isCleanupInProgress) return;
      console.log(`[Main] Received ${signal}, running cleanup before exit...`);
      void cleanUpAndExit();
    });
  }

  shell.app.on('allWindowsClosed', () => {
    if (lifecycle.isDataMigrationRestoreInProgress || process.platform === 'darwin') return;
    shell.app.quit();
  });
}

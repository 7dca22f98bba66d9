import type { Shell } from '@shell/types';
import type { Lifecycle } from './lifecycle';
import type { StopList } from './stop';

/** Turns every way of ending the process into the one ordered shut-down. The exit code is always 0. */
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
    if (lifecycle.isCleanupFinished) return;
    cancel();
    if (!lifecycle.isCleanupInProgress) void cleanUpAndExit();
  });

  // Each is heard once: the second Ctrl+C ends a shut-down that hangs. A closed terminal counts as a request too.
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

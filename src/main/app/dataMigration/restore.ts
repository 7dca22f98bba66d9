/*
 * Runs a restore from choosing the archive to the restart of the program. Up to the inspection of
 * the archive nothing has changed, and a failure is simply returned. After that the windows are
 * closed and the services stopped, so every way out ends in a relaunch. The flags on the shared
 * lifecycle keep the ordinary shut-down from interfering in the meantime.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { windowOf } from '@main/ground/windowOf';
import { type DataMigration, describeFailure } from '@main/storage';
import { dataMigration } from '@shared/app/bridge';
import { type DataMigrationRestoreAnswer, DataMigrationRestoreStatus } from '@shared/app/dataMigration';
import { withTimeLimit } from '@shared/withTimeLimit';
import type { Shell, ShellWindow } from '@shell/types';
import { t } from '../texts';
import type { Main } from '../types';
import { showDataMigrationRestoreProgressWindow } from './progressWindow';

const FAILED = 'Failed to import Kelvra Vorlo Code data backup';
/**
 * Applies to each window separately. They close at the same time, so several hanging windows take
 * about three seconds together, not three each.
 */
const CLOSE_LIMIT_MS = 3_000;
/** The pages' storage files are still in use for a moment. */
const RELEASE_MS = 500;
const RELAUNCH_DELAY_MS = 100;

/** Lets the user replace all data with a backup's. Afterwards the program starts again. */
export function registerRestoreRequests(main: Main, migration: DataMigration): void {
  const { shell, bridge, lifecycle } = main;
  bridge.answer(dataMigration.getLastRestoreResult, () => migration.consumeLastRestoreResult());
  bridge.answerFrom(dataMigration.restore, async (page): Promise<DataMigrationRestoreAnswer> => {
    // Marks the point of no return. The catch block reads it to decide whether a relaunch is
    // needed.
    let isReleased = false;
    try {
      const archivePath = await chooseArchive(shell, windowOf(shell, page));
      if (!archivePath) return { success: true, canceled: true };
      // A rejection here reaches the catch block with isReleased still false, so the program
      // carries on as before.
      await migration.inspect(archivePath);
      // The page may have been loaded anew and have asked twice.
      if (lifecycle.isDataMigrationRestoreInProgress) return { success: true, canceled: true };

      // No await stands between the check above and this line, so a second request cannot slip in
      // between.
      lifecycle.isDataMigrationRestoreInProgress = true;
      // With this set, a signal such as SIGTERM does not start the ordinary clean-up in the middle
      // of the restore.
      lifecycle.isQuitting = true;
      isReleased = true;
      // Has to come before the progress window is opened, because it destroys all windows that are
      // open.
      await releaseRendererWindowsForDataMigrationRestore(shell);
      showDataMigrationRestoreProgressWindow(shell);
      await main.runAppCleanup('data migration restore');

      const { status, rollbackPath, error } = await migration.restore(archivePath);
      console.log(
        `[DataMigration] restore finished with status ${status}; rollback archive ${rollbackPath ?? 'was not created'}.`,
      );
      // Also needed when the restore failed, since the services are already stopped.
      relaunch(shell);
      if (status === DataMigrationRestoreStatus.Success) return { success: true, scheduledRestart: true, rollbackPath };
      console.error('[DataMigration] restore failed:', error ?? 'Unknown restore error');
      return { success: false, scheduledRestart: true, rollbackPath, error: error ?? FAILED };
    } catch (failure) {
      const error = describeFailure(failure) || FAILED;
      console.error('[DataMigration] restore scheduling failed:', failure);
      if (isReleased) {
        // The page that asked is probably gone, so the error is shown in a system dialog. If even
        // that fails, the relaunch must still follow.
        await shell.dialogs.error(t('dataMigrationRestoreDialogTitle'), error).catch(() => {});
        relaunch(shell);
      }
      return { success: false, scheduledRestart: isReleased, error };
    }
  });
}

async function chooseArchive({ dialogs }: Shell, owner: ShellWindow | undefined): Promise<string | undefined> {
  const [chosen] = await dialogs.open({
    owner,
    title: t('dataMigrationRestoreDialogTitle'),
    kind: 'file',
    filters: [
      { name: t('dataMigrationBackupArchiveFilter'), extensions: ['gz', 'tgz'] },
      { name: t('dataMigrationAllFilesFilter'), extensions: ['*'] },
    ],
  });
  // Undefined when nothing was chosen, which the caller treats as canceled.
  return chosen;
}

async function releaseRendererWindowsForDataMigrationRestore({ windows }: Shell): Promise<void> {
  const open = windows.all().filter(window => !window.destroyed);
  if (open.length === 0) return;
  console.log(`[DataMigration] closing ${open.length} renderer window(s) before restore.`);
  // A window that fails to close or takes too long is only logged, so it cannot hold up the
  // restore.
  await Promise.all(
    open.map(window =>
      withTimeLimit(window.destroy(), CLOSE_LIMIT_MS, 'It did not close in time.').catch(error =>
        console.warn('[DataMigration] failed to destroy renderer window before restore:', error),
      ),
    ),
  );
  await wait(RELEASE_MS);
}

/**
 * Uses exit and not quit, because the quit listener cancels while a restore is in progress. The
 * delay lets the caller return its answer first.
 */
function relaunch({ app }: Shell): void {
  setTimeout(() => {
    app.relaunch();
    app.exit(0);
  }, RELAUNCH_DELAY_MS);
}

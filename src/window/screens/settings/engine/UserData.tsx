/*
 * Lets the user save all data to an archive and load it back, from two rows with a button each.
 * Both actions go through run, which clears old banners, awaits the work and shows its message as
 * a notice or a failure. What is running and which archive to show come from useDataMigration, so
 * the component itself keeps no more than whether the question before a restore is open.
 */
import { backUpData, type Outcome, restoreData, useDataMigration } from '@window/services/dataMigration';
import { formatBackupSize } from '@window/services/formatBackupSize';
import { t } from '@window/services/i18n';
import { revealLocalPathWithToast } from '@window/services/localFileActions';
import { Button, ConfirmDialog, SettingRow, Spinner } from '@window/widgets';
import { useState } from 'react';
import { useSettingsDialog } from '../page';

/** All of the user's data in one file, and back. */
export function UserData() {
  const { fail, notify, clearBanners } = useSettingsDialog();
  // While running is set, both buttons are marked with aria-disabled, which does not stop a click
  // by itself; hence the check of running in both onClick handlers.
  const { running, archive } = useDataMigration();
  const [isConfirming, setIsConfirming] = useState(false);

  const run = async (work: () => Promise<Outcome | undefined>) => {
    clearBanners();
    const outcome = await work();
    // Without an outcome there is nothing to tell, and no banner appears. Otherwise success picks
    // the function that gets the message.
    if (outcome) (outcome.success ? notify : fail)(outcome.message);
  };

  return (
    <>
      <SettingRow
        label={t('openClawDataBackup')}
        hint={
          <span role="status">
            {t(running === 'backup' ? 'openClawDataBackupRunningHint' : 'openClawDataBackupHint')}
          </span>
        }
      >
        <Button
          aria-disabled={!!running}
          icon={running === 'backup' && <Spinner />}
          onClick={() => !running && run(backUpData)}
        >
          {t(running === 'backup' ? 'openClawDataBackupRunning' : 'openClawDataBackupStart')}
        </Button>
      </SettingRow>
      {archive && (
        <div className="flex items-center justify-between gap-6 py-3">
          <p className="min-w-0 text-small text-text-secondary wrap-anywhere">
            {archive.path} ({formatBackupSize(archive.sizeBytes)})
          </p>
          <Button size="small" onClick={() => revealLocalPathWithToast(archive.path)}>
            {t('showInFolder')}
          </Button>
        </div>
      )}
      <SettingRow
        label={t('openClawDataRestore')}
        hint={
          <span role="status">
            {t(running === 'restore' ? 'openClawDataRestoreRunningHint' : 'openClawDataRestoreHint')}
          </span>
        }
      >
        <Button
          aria-disabled={!!running}
          icon={running === 'restore' && <Spinner />}
          onClick={() => !running && setIsConfirming(true)}
        >
          {t(running === 'restore' ? 'openClawDataRestoreRunning' : 'openClawDataRestoreStart')}
        </Button>
      </SettingRow>
      {isConfirming && (
        <ConfirmDialog
          title={t('openClawDataRestoreConfirmTitle')}
          message={t('openClawDataRestoreConfirmMessage')}
          confirmLabel={t('openClawDataRestoreConfirm')}
          isDangerous
          onConfirm={() => {
            // Closed before the work starts, so that the row behind the dialog can show the
            // spinner and the running hint.
            setIsConfirming(false);
            void run(restoreData);
          }}
          onCancel={() => setIsConfirming(false)}
        />
      )}
    </>
  );
}

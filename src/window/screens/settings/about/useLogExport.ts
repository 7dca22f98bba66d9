/*
 * Exports the logs over the desktop bridge and tells the outcome to the user, through the dialog,
 * and to analytics. The inner step throws on failure, and the outer one turns that into an error
 * message and keeps the busy state. The dialog's commands fall back to toasts once it is closed,
 * so a late result is still seen.
 */
import { errorText } from '@shared/errorText';
import { reportAnalytics } from '@window/services/analytics';
import { t } from '@window/services/i18n';
import { revealLocalPathWithToast } from '@window/services/localFileActions';
import { useState } from 'react';
import { useSettingsDialog } from '../page';

/** Puts the program's logs into one file that the user chooses. */
export function useLogExport() {
  const { fail, notify, clearBanners } = useSettingsDialog();
  const [isExporting, setIsExporting] = useState(false);

  const run = async () => {
    const answer = await window.desktopBridge.log.exportZip();
    // Thrown so that an unsuccessful answer and a rejected call end in the same `catch`.
    if (!answer.success) throw new Error(answer.error);
    const { canceled, path, missingEntries = [] } = answer;
    // Cancelling is no failure: nothing is shown, and the normal return lets the caller end the
    // busy state.
    if (canceled) return report('canceled');
    // Not awaited, so the notice does not wait for the file to be revealed.
    if (path) void revealLocalPathWithToast(path);
    notify(
      missingEntries.length
        ? `${t('aboutExportLogsPartial')}: ${missingEntries.join(', ')}`
        : t('aboutExportLogsSuccess'),
    );
    report('success', missingEntries.length);
  };

  const exportLogs = async () => {
    // The button is merely `aria-disabled` while busy, so a second press has to be stopped here.
    if (isExporting) return;
    clearBanners();
    setIsExporting(true);
    try {
      await run();
    } catch (error) {
      fail(errorText(error, t('aboutExportLogsFailed')));
      report('failed');
    }
    setIsExporting(false);
  };
  return { isExporting, exportLogs };
}

function report(result: 'success' | 'canceled' | 'failed', missingEntryCount?: number): void {
  void reportAnalytics({ action: 'vudizizad_about_action', actionType: 'export_logs', result, missingEntryCount });
}

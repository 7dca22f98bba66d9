/*
 * Shows the program's version, the log export and, after enough presses on the version, the switch
 * for the test mode. The version is asked for once over the desktop bridge, and the presses are
 * counted in the component. The switch goes through the settings hook, while the export runs in
 * its own hook and lends the button its busy state.
 */
import { t } from '@window/services/i18n';
import { Button, SettingRow, Spinner, Switch } from '@window/widgets';
import { useEffect, useState } from 'react';
import { useAppSettings } from '../useStoredSettings';
import { useLogExport } from './useLogExport';

/** So many presses on the version show what only the program's developers need. */
const PRESSES_TO_SHOW_TEST_MODE = 5;

export function AboutPage() {
  // The switch hands over the whole `app` object with `testMode` replaced, so that the other keys
  // in it go along.
  const [{ app }, change] = useAppSettings();
  const [version, setVersion] = useState('');
  // Kept in component state, with no time limit: the fifth press makes 5 >= 5 and shows the
  // switch. The dialog keeps an opened page mounted, so the count outlasts a turn to another page
  // and is gone once the dialog unmounts.
  const [presses, setPresses] = useState(0);
  const { isExporting, exportLogs } = useLogExport();
  useEffect(() => {
    // A failed request is ignored: `version` stays empty and the button then has no text.
    window.desktopBridge.appInfo.getVersion().then(setVersion, () => {});
  }, []);

  return (
    <>
      <div className="flex items-center gap-4 py-4">
        <img src="/logo.png" alt="" width={56} height={56} draggable={false} />
        <div>
          <p className="text-title font-semibold">Kelvra Vorlo Code</p>
          <button
            type="button"
            onClick={() => setPresses(presses + 1)}
            className="cursor-text rounded-sm text-text-secondary select-text"
          >
            {version && t('appVersion', { version })}
          </button>
        </div>
      </div>
      <div className="divide-y border-t">
        <SettingRow label={t('aboutExportLogs')} hint={t('aboutExportLogsHint')}>
          <Button aria-disabled={isExporting} icon={isExporting && <Spinner />} onClick={exportLogs}>
            {t(isExporting ? 'aboutExportLogsRunning' : 'aboutExportLogsStart')}
          </Button>
        </SettingRow>
        {presses >= PRESSES_TO_SHOW_TEST_MODE && (
          <SettingRow label={t('testMode')} hint={t('testModeHint')}>
            <Switch
              label={t('testMode')}
              checked={app.testMode === true}
              onChange={testMode => change({ app: { ...app, testMode } })}
            />
          </SettingRow>
        )}
      </div>
    </>
  );
}

/*
 * Opens and stops the web console and shows whether it runs. The status is read when the page is
 * shown, when the window gets the focus, and after opening; stopping returns it directly. Both
 * buttons go through run, which clears the banners, drops presses while busy and shows a rejected
 * request as a failure.
 */
import type { WebConsoleStatus } from '@shared/app/webConsole';
import { t } from '@window/services/i18n';
import { Button, SettingRow, Spinner } from '@window/widgets';
import { useRef, useState } from 'react';
import { useSettingsDialog } from '../page';
import { useWheneverSeen } from './useWheneverSeen';

/** The same tasks in the user's own browser. */
export function WebConsole() {
  const { fail, clearBanners } = useSettingsDialog();
  const { webConsole } = window.desktopBridge;
  const openButton = useRef<HTMLButtonElement>(null);
  // Undefined until the first answer, which looks the same as not running: no button to stop.
  const [status, setStatus] = useState<WebConsoleStatus>();
  const [isBusy, setIsBusy] = useState(false);
  useWheneverSeen(async () => setStatus(await webConsole.getStatus()));

  const run = async (work: () => Promise<void>) => {
    if (isBusy) return;
    clearBanners();
    setIsBusy(true);
    // Caught here, so that the line below still runs and the buttons come back into use.
    await work().catch(error => fail(error.message));
    setIsBusy(false);
  };
  const open = async () => {
    const answer = await webConsole.open();
    if (!answer.success) fail(answer.error);
    // Read after a failure too, so that the row shows the real state and not what was asked for.
    setStatus(await webConsole.getStatus());
  };
  const stop = async () => {
    openButton.current?.focus(); // the other one disappears
    setStatus(await webConsole.stop());
  };

  return (
    <SettingRow
      label={t('webConsole')}
      hint={<span role="status">{t(status?.running ? 'webConsoleRunningHint' : 'webConsoleHint')}</span>}
    >
      <div className="flex gap-2">
        <Button ref={openButton} aria-disabled={isBusy} icon={isBusy && <Spinner />} onClick={() => run(open)}>
          {t('webConsoleOpen')}
        </Button>
        {status?.running && (
          <Button aria-disabled={isBusy} onClick={() => run(stop)}>
            {t('webConsoleStop')}
          </Button>
        )}
      </div>
    </SettingRow>
  );
}

/*
 * Asks the desktop bridge after mounting how the last data restore ended, and shows the answer in
 * a dialog. The result state doubles as the open flag: it is undefined before the answer, after a
 * failed request and once the user closes the dialog, and then nothing is drawn.
 */
import { type DataMigrationRestoreResult, DataMigrationRestoreStatus } from '@shared/app/dataMigration';
import { isOffered } from '@window/services/capabilities';
import { t } from '@window/services/i18n';
import { Button, Dialog } from '@window/widgets';
import { useEffect, useRef, useState } from 'react';

/** Says once how the last restore ended. The program was closed meanwhile, so a failure would look like a success. */
export function RestoreResultDialog() {
  const [result, setResult] = useState<DataMigrationRestoreResult>();
  // A ref outlasts the second effect run that React's strict mode makes in development, so one
  // mount asks only once.
  const hasAsked = useRef(false);
  useEffect(() => {
    if (hasAsked.current || !isOffered('desktopSettings')) return;
    hasAsked.current = true;
    window.desktopBridge.openclaw.dataMigration
      .getLastRestoreResult()
      .then(setResult)
      .catch(error => console.warn('[App] The result of the last restore is not known:', error));
  }, []);
  if (!result) return null;

  const close = () => setResult(undefined);
  const isRestored = result.status === DataMigrationRestoreStatus.Success;
  return (
    <Dialog
      title={t(isRestored ? 'dataRestored' : 'dataNotRestored')}
      onClose={close}
      actions={
        <Button look="primary" onClick={close} data-autofocus>
          {t('dataRestoreUnderstood')}
        </Button>
      }
    >
      <div className="flex flex-col gap-2 text-text-secondary wrap-anywhere">
        {!isRestored && <p className="text-foreground">{result.error}</p>}
        <p>{t(isRestored ? 'dataRestoredExceptions' : 'dataNotRestoredHint')}</p>
        {isRestored && <p>{t('dataRestoredKeys')}</p>}
      </div>
    </Dialog>
  );
}

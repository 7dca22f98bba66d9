/*
 * Measures the temporary files of tasks and cleans the folders that the user picks. A press on the
 * button reads the usage, and opens the dialog if there are folders or says that there is nothing.
 * Both steps go through run, which lets one work at a time and turns a thrown error into a
 * message. That message appears in the dialog while it is open, and in the row otherwise.
 */
import type { CoworkTempStoragePreview } from '@shared/cowork/records';
import { t } from '@window/services/i18n';
import { Button, SettingRow, Spinner } from '@window/widgets';
import { useEffect, useRef, useState } from 'react';
import { CleanTempStorageDialog, formatSize } from './CleanTempStorageDialog';

/** What agents have left in the folders of tasks. Only what the user chooses is deleted. */
export function TempStorage() {
  const { cowork } = window.desktopBridge;
  // Undefined until the first press: nothing is measured when the page opens.
  const [usage, setUsage] = useState<CoworkTempStoragePreview>();
  const [result, setResult] = useState('');
  const [running, setRunning] = useState<'preview' | 'clean'>();
  const [isChoosing, setIsChoosing] = useState(false);

  const readUsage = async () => {
    const answer = await cowork.getTempStorageUsage();
    // Thrown, so that a refusal and a rejected request take the same way through run.
    if (!answer.success) throw new Error(answer.error);
    setUsage(answer);
    return answer;
  };
  const run = async (kind: typeof running, work: () => Promise<void>) => {
    if (running) return;
    // Emptied first, so that the same message twice in a row still counts as a change and is
    // scrolled into view again.
    setResult('');
    setRunning(kind);
    try {
      await work();
    } catch (error) {
      console.warn('[Settings] the temporary storage could not be read or cleaned:', error);
      setResult(t('coworkTempCleanFailed'));
    }
    setRunning(undefined);
  };
  const preview = async () => {
    const { dirs } = await readUsage();
    if (dirs.length > 0) setIsChoosing(true);
    else setResult(t('tempStorageEmpty'));
  };
  const clean = async (cwds: string[]) => {
    const answer = await cowork.cleanTempStorage({ cwds });
    if (!answer.success) throw new Error(answer.error);
    const { deletedFiles: count = 0, freedBytes } = answer;
    setResult(t('coworkTempCleanedResult', { count, size: formatSize(freedBytes) }));
    setIsChoosing(false);
    // The files are already deleted here, so a failed reading must not reach run, which would
    // replace the result with a failure. The row then falls back to its general hint.
    await readUsage().catch(() => setUsage(undefined));
  };

  // The row has grown by it, and may stand at the lower edge.
  const status = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    if (result) status.current?.scrollIntoView({ block: 'nearest' });
  }, [result]);

  // Before the first reading, and when bytes is 0, the row shows the general hint instead of
  // sizes.
  const { bytes, cleanableBytes } = usage ?? {};
  return (
    <SettingRow
      label={t('tempStorage')}
      hint={
        <>
          {bytes && cleanableBytes !== undefined
            ? t('tempStorageUsage', { total: formatSize(bytes), cleanable: formatSize(cleanableBytes) })
            : t('tempStorageHint')}
          <span ref={status} role="status" className="block scroll-mb-3">
            {!isChoosing && result}
          </span>
        </>
      }
    >
      <Button aria-disabled={!!running} icon={running && <Spinner />} onClick={() => run('preview', preview)}>
        {t('tempStorageClean')}
      </Button>
      {isChoosing && usage && (
        <CleanTempStorageDialog
          dirs={usage.dirs}
          isCleaning={running === 'clean'}
          problem={result}
          onClean={cwds => run('clean', () => clean(cwds))}
          onClose={() => setIsChoosing(false)}
        />
      )}
    </SettingRow>
  );
}

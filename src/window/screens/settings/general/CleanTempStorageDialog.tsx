/*
 * Asks which task folders to clean, with a tick box for each. The folders that can be cleaned
 * start out ticked, and the chosen working directories go to onClean when the user presses the
 * delete button. The dialog deletes nothing itself: the owner does the work and passes progress
 * and failure back in as isCleaning and problem.
 */
import type { CoworkTempDirUsage } from '@shared/cowork/records';
import { formatBackupSize } from '@window/services/formatBackupSize';
import { t } from '@window/services/i18n';
import { Button, Dialog, FormError, Spinner, TickBox, Tooltip } from '@window/widgets';
import { Checkbox } from 'radix-ui';
import { useState } from 'react';

interface CleanTempStorageDialogProps {
  /**
   * Here cwd is both the list key and what the selection stores, so no two entries may share one.
   */
  dirs: CoworkTempDirUsage[];
  isCleaning: boolean;
  /** Why the last try has failed. */
  problem: string;
  /** Takes the working directories that the user has chosen. */
  onClean(cwds: string[]): void;
  onClose(): void;
}

/**
 * An empty result of formatBackupSize becomes '0 B', so that a sentence with a size in it has no
 * gap.
 */
export const formatSize = (bytes: number) => formatBackupSize(bytes) || '0 B';

const isSelectable = ({ isActive, cleanableFiles }: CoworkTempDirUsage) => !isActive && cleanableFiles > 0;

export function CleanTempStorageDialog({ dirs, isCleaning, problem, onClean, onClose }: CleanTempStorageDialogProps) {
  // Computed once, when the dialog is mounted; a later change of dirs leaves the ticks alone. With
  // two idle folders of 2 cleanable files and a busy one, the two idle ones start out ticked.
  const [selected, setSelected] = useState(() => dirs.filter(isSelectable).map(({ cwd }) => cwd));
  const toggle = (cwd: string) =>
    setSelected(selected.includes(cwd) ? selected.filter(other => other !== cwd) : [...selected, cwd]);
  // With nothing selected the delete button is really disabled. While cleaning it is just marked
  // as such, so the owner must ignore a second onClean, as run in TempStorage does.
  return (
    <Dialog
      title={t('coworkTempCleanDialogTitle')}
      onClose={onClose}
      className="w-[34rem]"
      actions={
        <>
          <Button onClick={onClose} data-autofocus>
            {t('cancel')}
          </Button>
          <Button
            look="danger"
            disabled={selected.length === 0}
            aria-disabled={isCleaning}
            icon={isCleaning && <Spinner />}
            onClick={() => onClean(selected)}
          >
            {t(isCleaning ? 'coworkTempCleanRunning' : 'coworkTempCleanStart')}
          </Button>
        </>
      }
    >
      <p className="text-text-secondary">{t('coworkTempCleanDialogMessage')}</p>
      <ul className="mt-3 divide-y rounded-lg border">
        {dirs.map(dir => (
          <li key={dir.cwd}>
            <Checkbox.Root
              checked={selected.includes(dir.cwd)}
              aria-label={dir.tempDir}
              disabled={!isSelectable(dir) || isCleaning}
              onCheckedChange={() => toggle(dir.cwd)}
              className="flex w-full items-center gap-3 px-3 py-2.5 -outline-offset-2 text-left transition-colors hover:bg-surface-hover disabled:opacity-60 disabled:hover:bg-transparent"
            >
              <TickBox isTicked={selected.includes(dir.cwd)} />
              <span className="min-w-0 flex-1">
                <Tooltip content={dir.tempDir} maxWidth="90vw" className="max-w-full">
                  <span className="truncate">{dir.tempDir}</span>
                </Tooltip>
                <span className="block text-small text-text-muted">{describe(dir)}</span>
              </span>
            </Checkbox.Root>
          </li>
        ))}
      </ul>
      <FormError text={problem} />
    </Dialog>
  );
}

/**
 * The running task is checked first, because isSelectable is false for it too and the folder would
 * get the text for protected files.
 */
function describe(dir: CoworkTempDirUsage): string {
  if (dir.isActive) return t('coworkTempCleanDialogActiveTag');
  if (!isSelectable(dir)) return t('coworkTempCleanDialogProtectedOnly');
  return t('coworkTempCleanDialogPerDir', { size: formatSize(dir.cleanableBytes), count: dir.cleanableFiles });
}

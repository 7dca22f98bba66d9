/*
 * Answers a page's request for a backup: it asks for a target file, refuses while the engine is
 * busy, then lets the migration write the archive. The answer is either canceled or the path and
 * size of what was written.
 */
import path from 'node:path';
import type { Engine } from '@main/engine/types';
import { formatFileStamp } from '@main/ground/localTime';
import { windowOf } from '@main/ground/windowOf';
import { ensureExtension } from '@main/ground/zipFile';
import { type DataMigration, describeFailure } from '@main/storage';
import { dataMigration } from '@shared/app/bridge';
import { t } from '../texts';
import type { Main } from '../types';

const EXTENSION = '.tar.gz';

/** Lets the user write all data into one file. */
export function registerBackupRequest(
  { shell, store, bridge }: Main,
  migration: DataMigration,
  engine: Pick<Engine, 'hasActiveGatewayWorkloads'>,
): void {
  bridge.handleFrom(dataMigration.backup, 'Failed to back up Kelvra Vorlo Code data', async page => {
    const chosen = await shell.dialogs.save({
      owner: windowOf(shell, page),
      title: t('dataMigrationBackupDialogTitle'),
      path: path.join(shell.app.paths.downloads, `vorlo-code-backup-${formatFileStamp(new Date())}${EXTENSION}`),
      // With "gz" alone, the dialog would ask about replacing another file than the one that is written.
      filters: [{ name: t('dataMigrationBackupArchiveFilter'), extensions: [EXTENSION.slice(1)] }],
    });
    if (!chosen) return { canceled: true };
    // Checked after the dialog, because work may have begun while it was open.
    if (engine.hasActiveGatewayWorkloads()) throw new Error(t('dataMigrationBackupBlockedByActiveWorkloads'));
    try {
      // The path returned to the page is the one the migration reports, which may differ from the
      // chosen one once the extension is ensured.
      const { outputPath, sizeBytes } = await migration.backUp(store, ensureExtension(chosen, EXTENSION));
      return { canceled: false, path: outputPath, sizeBytes };
    } catch (error) {
      console.error('[DataMigration] backup failed:', error);
      // The page gets a described failure, while the log above keeps the original error.
      throw new Error(describeFailure(error));
    }
  });
}

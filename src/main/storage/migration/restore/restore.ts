import fs from 'node:fs';
import path from 'node:path';
import { DB_FILENAME, RUNTIME_STATE_DIR } from '@main/ground/constants';
import { readJsonFile } from '@main/ground/files';
import { formatFileStamp } from '@main/ground/localTime';
import { type DataMigrationRestoreResult, DataMigrationRestoreStatus } from '@shared/app/dataMigration';
import { companionFiles } from '../../snapshots/sqliteFile';
import { t } from '../../texts';
import { assertMigrationSqliteReadySync, assertOpenClawStateSummaryValuesMatch } from '../comparisons';
import { createMigrationArchiveSync } from '../createArchive';
import { describeFailure } from '../describeFailure';
import { extractMigrationArchiveToTempSync } from '../inspectArchive';
import type { SqliteMigrationSummary } from '../sqliteSummary';
import { readOpenClawStateMigrationSummarySync } from '../stateSummary';
import { removeTemporaryFiles } from '../temporary';
import { assertSqliteRestoredSync, checkpointSqliteDatabaseSync, invalidateMcpLaunchResolutionsSync } from './database';
import { exchangeUserDataSync, settleInterruptedRestoreSync } from './exchange';
import { EXCHANGE_PLACE, REQUEST_FILE } from './places';
import { writeRestoreResult } from './result';
import { removePathWithRetrySync } from './retry';

interface RestoreInput {
  userDataPath: string;
  /** Where the data is kept as it was before. */
  rollbackRootPath: string;
  archivePath: string;
}

/** Replaces the user's data with an archive's. Never throws: a failure is part of the result, and the old data is back. */
export function performDataMigrationRestoreSync(input: RestoreInput): DataMigrationRestoreResult {
  const { userDataPath, rollbackRootPath } = input;
  const now = new Date();
  const archivePath = path.resolve(input.archivePath);
  const restoredAt = now.toISOString();
  const { Failed, Success } = DataMigrationRestoreStatus;
  let rollbackPath: string | undefined;
  let tempRoot: string | undefined;
  try {
    // Stays if the process is ended before there is a better one.
    writeRestoreResult(userDataPath, { status: Failed, archivePath, error: t('migrationInterrupted'), restoredAt });
    // Lets the next start remove what is left in temporary directories.
    fs.mkdirSync(path.join(userDataPath, EXCHANGE_PLACE), { recursive: true });

    fs.mkdirSync(rollbackRootPath, { recursive: true, mode: 0o700 });
    const outputPath = path.join(rollbackRootPath, buildDataMigrationRollbackFileName(now));
    createMigrationArchiveSync({ userDataPath, outputPath, archiveKind: 'rollback' });
    rollbackPath = outputPath;

    const extracted = extractMigrationArchiveToTempSync(archivePath, { otherPlaces: [path.dirname(userDataPath)] });
    tempRoot = extracted.tempRoot;
    const { sourceRoot } = extracted;
    const source = prepareDatabase(path.join(sourceRoot, DB_FILENAME));
    fs.mkdirSync(path.join(sourceRoot, RUNTIME_STATE_DIR), { recursive: true });

    const result = { status: Success, archivePath, rollbackPath, restoredAt };
    exchangeUserDataSync({
      userDataPath,
      sourceRoot,
      rollbackPath,
      result: JSON.stringify(result, null, 2),
      check() {
        const database = path.join(userDataPath, DB_FILENAME);
        assertSqliteRestoredSync(database, source);
        fs.mkdirSync(path.join(userDataPath, RUNTIME_STATE_DIR), { recursive: true });
        assertOpenClawStateSummaryValuesMatch(
          readOpenClawStateMigrationSummarySync(sourceRoot),
          readOpenClawStateMigrationSummarySync(userDataPath),
          'Restored data',
        );
        for (const companion of companionFiles(database)) removePathWithRetrySync(companion);
      },
    });
    return result;
  } catch (error) {
    const failed = { status: Failed, archivePath, rollbackPath, error: describeFailure(error), restoredAt };
    try {
      // Comes first, because half of the new data may have filled the disk. Then the reason could not be written.
      settleInterruptedRestoreSync(userDataPath);
    } catch (secondError) {
      console.error('[DataMigration] The old data is not back yet; the next start tries again:', secondError);
    }
    try {
      writeRestoreResult(userDataPath, failed);
    } catch (writeError) {
      console.warn('[DataMigration] The result of the restore could not be written:', writeError);
    }
    return failed;
  } finally {
    if (tempRoot) fs.rmSync(tempRoot, { recursive: true, force: true });
  }
}

/** Called at the start, before anything reads the user's data. */
export function settleRestoresSync(input: Omit<RestoreInput, 'archivePath'>): void {
  removeTemporaryFiles([path.dirname(input.userDataPath)]);
  settleInterruptedRestoreSync(input.userDataPath);
  performPendingDataMigrationRestoreSync(input);
}

/** Runs the restore that a request file in the user's data asks for. */
export function performPendingDataMigrationRestoreSync(
  input: Omit<RestoreInput, 'archivePath'>,
): DataMigrationRestoreResult | undefined {
  const file = path.join(input.userDataPath, REQUEST_FILE);
  const archivePath = readJsonFile(file)?.archivePath;
  if (typeof archivePath !== 'string' || !archivePath) return undefined;
  // Removed first, so that a restore that ends the program does not run at every start.
  fs.rmSync(file, { force: true });
  return performDataMigrationRestoreSync({ ...input, archivePath });
}

const buildDataMigrationRollbackFileName = (now: Date) =>
  `rollback-${formatFileStamp(now)}-${String(now.getMilliseconds()).padStart(3, '0')}.tar.gz`;

/** Returns the summary of the database as it will be put in place. */
function prepareDatabase(file: string): SqliteMigrationSummary {
  invalidateMcpLaunchResolutionsSync(file);
  checkpointSqliteDatabaseSync(file);
  return assertMigrationSqliteReadySync(file, 'Backup archive');
}

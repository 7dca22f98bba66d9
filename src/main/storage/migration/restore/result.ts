/*
 * Passes the outcome of a restore on through a JSON file in the user data directory: one function
 * writes it, the other reads and then deletes it, so that it is reported a single time.
 */
import fs from 'node:fs';
import path from 'node:path';
import { atomicWriteFile, readJsonFile } from '@main/ground/files';
import type { DataMigrationRestoreResult } from '@shared/app/dataMigration';
import { RESULT_FILE } from './places';

export function writeRestoreResult(userDataPath: string, result: DataMigrationRestoreResult): void {
  atomicWriteFile(path.join(userDataPath, RESULT_FILE), JSON.stringify(result, null, 2), 0o600);
}

/** Returns the result of the last restore once. */
export function consumeLastRestoreResultSync(userDataPath: string): DataMigrationRestoreResult | undefined {
  const file = path.join(userDataPath, RESULT_FILE);
  const result = readJsonFile(file);
  if (!result) return undefined;
  try {
    // If the removal fails, the result is still returned, and the next call finds it again.
    fs.rmSync(file);
  } catch (error) {
    console.warn('[DataMigration] The result of the last restore could not be removed:', error);
  }
  return result as unknown as DataMigrationRestoreResult;
}

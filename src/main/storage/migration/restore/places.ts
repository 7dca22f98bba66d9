import fs from 'node:fs';
import path from 'node:path';

/** All of these lie in the user data directory, and no archive contains them. */

/** Holds the old and the new data while they are exchanged. */
export const EXCHANGE_PLACE = '.restore';
/** Its name once the new data counts. */
export const FINISHED_PLACE = '.restored';
export const RESULT_FILE = '.restore-result.json';
export const REQUEST_FILE = '.restore-request.json';

/** Whether a restore was interrupted, or is asked for. */
export function hasUnsettledRestore(userDataPath: string): boolean {
  return [EXCHANGE_PLACE, FINISHED_PLACE, REQUEST_FILE].some(name => fs.existsSync(path.join(userDataPath, name)));
}

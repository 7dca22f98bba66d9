import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import path from 'node:path';
import { readJsonFile } from '@main/ground/files';
import { buildSqliteBackupPaths } from '../../snapshots/paths';
import { MANIFEST_FILE_NAME } from '../archiveFormat';
import { isExcluded, isSharedFolder, SHARED_FOLDERS } from '../exclusions';
import { flushFile } from '../flushFile';
import { extractMigrationArchiveToTempSync } from '../inspectArchive';
import { copyDirectorySync, walk } from '../walk';
import { EXCHANGE_PLACE, FINISHED_PLACE, RESULT_FILE } from './places';
import { moveWithRetrySync, removePathWithRetrySync } from './retry';

/**
 * Replaces the user's data so that all of it is old or all of it is new, at whatever moment the process ends.
 *
 * The new data is copied into `.restore/new` first, and `plan.json` beside it lists what goes and what comes. Then
 * everything is only renamed: the old data to `.restore/old`, the new data into its place. It counts when `.restore` has
 * become `.restored`. Until then, whoever finds the plan moves everything back.
 */

interface Plan {
  goes: string[];
  comes: string[];
  rollbackPath?: string;
  /** Moving everything back has failed, so the data comes from the rollback archive. */
  needsRollback?: boolean;
}

interface Exchange {
  userDataPath: string;
  /** A copy of a user data directory. */
  sourceRoot: string;
  rollbackPath?: string;
  /** Written into the new data, so it changes with the rest. */
  result: string;
  /** Throws if the new data is not what it should be. */
  check(): void;
}

/** After a failure, `settleInterruptedRestoreSync` brings the old data back. */
export function exchangeUserDataSync({ userDataPath, sourceRoot, rollbackPath, result, check }: Exchange): void {
  const { place, fresh, old, planFile } = placesOf(userDataPath);
  settleInterruptedRestoreSync(userDataPath);
  fs.mkdirSync(fresh, { recursive: true, mode: 0o700 });
  copyDirectorySync(sourceRoot, fresh, isNoUserData);
  fs.writeFileSync(path.join(fresh, RESULT_FILE), result, { mode: 0o600 });
  flushToDisk(fresh);

  const plan: Plan = { goes: listMovable(userDataPath), comes: listMovable(fresh), rollbackPath };
  writePlan(planFile, plan);
  for (const name of plan.goes) moveWithRetrySync(path.join(userDataPath, name), path.join(old, name));
  for (const name of plan.comes) moveWithRetrySync(path.join(fresh, name), path.join(userDataPath, name));
  check();
  moveWithRetrySync(place, path.join(userDataPath, FINISHED_PLACE));
  removeOldDataSync(userDataPath);
}

/** Completes or undoes a restore that has failed or whose process was ended. Called before anything reads the data. */
export function settleInterruptedRestoreSync(userDataPath: string): void {
  const { place, planFile } = placesOf(userDataPath);
  if (fs.existsSync(path.join(userDataPath, FINISHED_PLACE))) removeOldDataSync(userDataPath);
  if (fs.existsSync(planFile)) bringBackOldDataSync(userDataPath);
  else removePathWithRetrySync(place);
}

/** Also works if an earlier attempt was interrupted. */
function bringBackOldDataSync(userDataPath: string): void {
  const { place, planFile } = placesOf(userDataPath);
  const plan = readJsonFile(planFile) as Plan | null;
  if (!plan) throw new Error(`${planFile} cannot be read.`);
  if (!plan.needsRollback) {
    try {
      moveBack(userDataPath, plan);
    } catch (error) {
      if (!plan.rollbackPath) throw error;
      console.error('[DataMigration] The old data could not be moved back; the rollback archive is used:', error);
      plan.needsRollback = true;
      writePlan(planFile, plan);
    }
  }
  if (plan.needsRollback) restoreRollbackArchiveSync(plan.rollbackPath!, userDataPath);
  // Removed first: with half of its place gone, the plan would take the old data for the new.
  fs.rmSync(planFile);
  removePathWithRetrySync(place);
}

function writePlan(planFile: string, plan: Plan): void {
  fs.writeFileSync(`${planFile}.draft`, JSON.stringify(plan), { flush: true });
  fs.renameSync(`${planFile}.draft`, planFile);
}

/** All of the new data leaves before any of the old returns, so what is missing in `fresh` can't be old data. */
function moveBack(userDataPath: string, { goes, comes }: Plan): void {
  const { fresh, old } = placesOf(userDataPath);
  for (const name of comes) {
    const [kept, placed] = [path.join(fresh, name), path.join(userDataPath, name)];
    if (!isThere(kept) && isThere(placed)) moveWithRetrySync(placed, kept);
  }
  removeEmptySharedFolders(userDataPath);
  for (const name of goes) {
    const [kept, placed] = [path.join(old, name), path.join(userDataPath, name)];
    if (!isThere(kept)) continue;
    removePathWithRetrySync(placed);
    moveWithRetrySync(kept, placed);
  }
}

export function restoreRollbackArchiveSync(archivePath: string, userDataPath: string): void {
  const { tempRoot, sourceRoot } = extractMigrationArchiveToTempSync(archivePath, { archiveKind: 'rollback' });
  try {
    clearRestorableUserDataSync(userDataPath);
    copyDirectorySync(sourceRoot, userDataPath, isNoUserData);
  } finally {
    fs.rmSync(tempRoot, { recursive: true, force: true });
  }
}

function clearRestorableUserDataSync(userDataPath: string): void {
  for (const name of listMovable(userDataPath)) removePathWithRetrySync(path.join(userDataPath, name));
  removeEmptySharedFolders(userDataPath);
}

function removeOldDataSync(userDataPath: string): void {
  try {
    // A snapshot of the old database would one day take the place of the new one.
    fs.rmSync(buildSqliteBackupPaths(userDataPath).manifestPath, { force: true });
    removePathWithRetrySync(path.join(userDataPath, FINISHED_PLACE));
  } catch (error) {
    console.warn('[DataMigration] The replaced data could not be removed; the next start tries again:', error);
  }
}

function placesOf(userDataPath: string) {
  const place = path.join(userDataPath, EXCHANGE_PLACE);
  return {
    place,
    fresh: path.join(place, 'new'),
    old: path.join(place, 'old'),
    planFile: path.join(place, 'plan.json'),
  };
}

const isThere = (file: string) => fs.lstatSync(file, { throwIfNoEntry: false }) !== undefined;
const isNoUserData = (relativePath: string) => isExcluded(relativePath) || relativePath === MANIFEST_FILE_NAME;

/** Lists what a restore replaces. Where something else lies beside it in a folder, that folder itself stays. */
function listMovable(root: string, parent = ''): string[] {
  return fs.readdirSync(path.join(root, parent)).flatMap(entry => {
    const name = parent ? `${parent}/${entry}` : entry;
    if (name === RESULT_FILE) return [name];
    if (isExcluded(name)) return [];
    const isShared = isSharedFolder(name) && fs.lstatSync(path.join(root, name)).isDirectory();
    return isShared ? listMovable(root, name) : [name];
  });
}

function removeEmptySharedFolders(userDataPath: string): void {
  for (const folder of SHARED_FOLDERS) {
    try {
      fs.rmdirSync(path.join(userDataPath, folder));
    } catch {
      // It is missing or holds something.
    }
  }
}

/** After a power failure, files that were only renamed could otherwise be empty. */
function flushToDisk(directory: string): void {
  try {
    // Takes a moment, where one file after the other would take minutes.
    const args = process.platform === 'linux' ? ['-f', directory] : [];
    if (process.platform !== 'win32') return void execFileSync('sync', args, { stdio: 'ignore' });
  } catch {
    // The program may be missing.
  }
  for (const { absolutePath, stat } of walk(directory)) {
    if (stat.isFile()) flushFile(absolutePath);
  }
}

import fs from 'node:fs';
import path from 'node:path';
import { RUNTIME_STATE_DIR } from '@main/ground/constants';
import { sha256OfFile } from '../hashing';
import { copyChangesSync, copyDirectorySync, type Exclude, isSame, walk } from './walk';

/** While a task works, there is always something that has changed. */
const MOST_ROUNDS = 5;

/** Copies the user's data, which may be in use. */
export function stageUserData(userDataPath: string, root: string, exclude: Exclude): void {
  copyDirectorySync(userDataPath, root, exclude);
  for (let round = 0; round < MOST_ROUNDS; round++) {
    if (!copyChangesSync(userDataPath, root, exclude)) return;
  }
}

/**
 * Compares the agent runtime's files with their copies. Those that have changed since are passed over: their copies are
 * whole, only older.
 */
export function assertStagedStateMatches(userDataPath: string, root: string): void {
  const state = path.join(userDataPath, RUNTIME_STATE_DIR);
  const staged = path.join(root, RUNTIME_STATE_DIR);
  if (fs.existsSync(state)) assertSame('exists', true, fs.existsSync(staged));
  for (const { relativePath, absolutePath, stat } of walk(staged)) {
    const original = path.join(state, relativePath);
    const isUnchanged = () => {
      const present = fs.lstatSync(original, { throwIfNoEntry: false });
      return present !== undefined && isSame(stat, present);
    };
    if (stat.isDirectory() || !isUnchanged()) continue;
    try {
      assertSame('checksumSha256', sha256OfFile(original), sha256OfFile(absolutePath));
    } catch (error) {
      if (isUnchanged()) throw error;
    }
  }
}

function assertSame(field: string, expected: unknown, actual: unknown): void {
  if (expected === actual) return;
  throw new Error(`Backup staging OpenClaw state ${field} mismatch: expected ${expected}, got ${actual}.`);
}

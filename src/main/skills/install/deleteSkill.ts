/*
 * Deletes one skill from disk and then from the stored state. The watcher is stopped for the
 * duration and started again whether or not the removal worked. On Windows a refused removal leads
 * to a second attempt after taking over the directory, and at last to a rename out of the way.
 */
import fs from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { SKILL_FILE_NAME } from '@shared/skills/folders';
import type { SkillStore } from '../store/skillStore';
import type { SkillWatcher } from '../store/watcher';
import { resolveWithin } from './paths';
import { exists } from './place';
import { takeWindowsDirectory } from './windows';

const isWindows = process.platform === 'win32';
/**
 * With force, a directory that has vanished in the meantime is no error. Only Windows gets
 * retries.
 */
const REMOVAL = { recursive: true, force: true, ...(isWindows && { maxRetries: 5, retryDelay: 200 }) };
/** Closed watchers keep their directory for a moment. */
const WATCHER_RELEASE_MS = 100;

const deletingSkillIds = new Set<string>();

interface DeletionDeps {
  store: SkillStore;
  watcher: SkillWatcher;
}

/** Removes a skill that the user has installed, and whether it was enabled. */
export async function deleteSkill(id: string, { store, watcher }: DeletionDeps): Promise<void> {
  const root = store.ensureSkillsRoot();
  if (!id || id === '.' || path.basename(id) !== id) throw new Error('Invalid skill id');
  if (store.isBuiltInSkillId(id)) throw new Error('Built-in skills cannot be deleted');
  if (deletingSkillIds.has(id)) throw new Error(`Skill "${id}" is already being deleted`);
  // The user's root is searched first, so its copy goes if both roots have one. The result is
  // undefined if neither does.
  const directory = [root, store.getBundledSkillsRoot()].map(each => resolveWithin(each, id)).find(exists);
  // Nothing is awaited between the check of this set and the entry, so two calls for one id can't
  // both get through.
  deletingSkillIds.add(id);
  watcher.stopWatching();
  try {
    if (isWindows) await sleep(WATCHER_RELEASE_MS);
    if (directory) await removeDirectory(directory);
    else console.warn('[skills] deleteSkill: directory not found on disk, cleaning state only');
    // Reached only if the removal has not thrown. After a failure the skill keeps its state.
    store.forgetState(id);
    console.log(`[skills] deleteSkill: completed successfully for "${id}"`);
  } finally {
    deletingSkillIds.delete(id);
    watcher.startWatching();
  }
}

async function removeDirectory(directory: string): Promise<void> {
  try {
    await fs.promises.rm(directory, REMOVAL);
  } catch (error) {
    if (!isWindowsDeletePermissionError(error)) throw error;
    await removeByForce(directory, error);
  }
}

export const isWindowsDeletePermissionError = (error: unknown, platform = process.platform) =>
  platform === 'win32' && /^(EPERM|EACCES)$/.test((error as NodeJS.ErrnoException).code ?? '');

/** What is still in use remains under a name that no skill has, until watching starts again. */
async function removeByForce(directory: string, reason: unknown): Promise<void> {
  await takeWindowsDirectory(directory);
  try {
    await fs.promises.rm(directory, REMOVAL);
    return;
  } catch (error) {
    console.warn('[skills] deleteSkill: Windows fallback failed:', error);
  }
  try {
    // The skill file goes before the rename, because afterwards the directory has another path.
    fs.rmSync(path.join(directory, SKILL_FILE_NAME), { force: true });
    fs.renameSync(directory, `${directory}.deleted.${Date.now()}`);
  } catch (error) {
    console.error('[skills] deleteSkill: last-resort rename also failed:', error);
    // The caller gets the permission error that started all this, while the later ones are only
    // logged.
    throw reason;
  }
}

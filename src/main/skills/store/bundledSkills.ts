import fs from 'node:fs';
import path from 'node:path';
import { atomicWriteFile, readJsonFile } from '@main/ground/files';
import { isRecord } from '@shared/json';
import { readSkillVersion } from '@shared/skills/definition';
import { SKILL_FILE_NAME } from '@shared/skills/folders';
import { parseFrontmatter } from '@shared/skills/frontmatter';
import { compareVersions } from '@shared/skills/versions';
import type { SkillPlacer } from '../install/place';
import { isWebSearchSkillBroken, WEB_SEARCH_SKILL_ID } from '../services/webSearchFiles';
import { listSkillDirs } from './listSkillDirs';
import { readSkillsConfig } from './skillDefaults';
import type { SkillStore } from './skillStore';

const CONFIG_FILE = 'skills.config.json';

/**
 * Copies the skills that come with the program into the user's directory if they are missing there, older or broken.
 * Never throws. Returns whether anything was copied.
 */
export async function syncBundledSkillsToUserData(store: SkillStore, placer: SkillPlacer): Promise<boolean> {
  const bundledRoot = store.getBundledSkillsRoot();
  if (!fs.existsSync(bundledRoot)) {
    console.log('[skills] syncBundledSkillsToUserData: bundledRoot skipped (missing or same as userRoot)');
    return false;
  }
  let copied = false;
  try {
    const userRoot = store.ensureSkillsRoot();
    // An installer may have put folders of the user there.
    const declared = readSkillsConfig(bundledRoot);
    const bundled = listSkillDirs(bundledRoot).filter(directory => !declared || path.basename(directory) in declared);
    for (const directory of bundled) copied = (await syncSkill(directory, userRoot, placer)) || copied;
    const [source, target] = [bundledRoot, userRoot].map(root => path.join(root, CONFIG_FILE)) as [string, string];
    if (fs.existsSync(source) && !fs.existsSync(target)) fs.copyFileSync(source, target);
    else if (fs.existsSync(source)) mergeSkillsConfig(source, target);
  } catch (error) {
    console.warn('[skills] Failed to sync bundled skills:', error);
  }
  return copied;
}

async function syncSkill(directory: string, userRoot: string, placer: SkillPlacer): Promise<boolean> {
  const name = path.basename(directory);
  const existing = path.join(userRoot, name);
  const task = whatToDo(name, existing, directory);
  if (!task) return false;
  try {
    const onTopOf = task === 'repair' ? existing : undefined;
    await placer.replace(userRoot, { directory, name, onTopOf }, { existing, keepOrigin: false });
    console.log(task === 'copy' ? `[skills] Copied bundled skill ${name}` : `[skills] Repaired bundled skill ${name}`);
    return true;
  } catch (error) {
    console.warn(`[skills] Failed to sync bundled skill ${name}:`, error);
    return false;
  }
}

function whatToDo(name: string, existing: string, bundled: string): 'copy' | 'refresh' | 'repair' | undefined {
  // An interrupted upgrade decides first which version there is.
  if (fs.existsSync(`${existing}.upgrading`)) return undefined;
  if (!fs.existsSync(existing)) return 'copy';
  const version = getSkillVersion(bundled);
  if (version && compareVersions(version, getSkillVersion(existing) || '0.0.0') > 0) return 'refresh';
  const isBroken = name === WEB_SEARCH_SKILL_ID && isWebSearchSkillBroken(existing);
  return isBroken || !isSkillRuntimeHealthy(existing, bundled) ? 'repair' : undefined;
}

/** Returns an empty text if there is no version. */
export function getSkillVersion(skillDir: string): string {
  try {
    return readSkillVersion(
      parseFrontmatter(fs.readFileSync(path.join(skillDir, SKILL_FILE_NAME), 'utf8')).frontmatter,
    );
  } catch {
    return '';
  }
}

/** Whether the skill has the packages that it needs and that could be restored. */
function isSkillRuntimeHealthy(skillDir: string, bundledDir: string): boolean {
  const has = (directory: string, name: string) => fs.existsSync(path.join(directory, name));
  return !has(skillDir, 'package.json') || !has(bundledDir, 'node_modules') || has(skillDir, 'node_modules');
}

/** Adds the settings of skills that the user's file does not know yet. */
export function mergeSkillsConfig(bundledPath: string, targetPath: string): void {
  try {
    const [bundled, user] = [bundledPath, targetPath].map(readJsonFile);
    if (!isRecord(bundled?.defaults) || !isRecord(user?.defaults)) return;
    const defaults = { ...bundled.defaults, ...user.defaults };
    if (Object.keys(defaults).length === Object.keys(user.defaults).length) return;
    // New ones come last, as in a file that was written by hand.
    const merged = { ...user, defaults: { ...user.defaults, ...defaults } };
    atomicWriteFile(targetPath, `${JSON.stringify(merged, null, 2)}\n`);
    console.log('[skills] mergeSkillsConfig: merged new skill entries into user config');
  } catch (error) {
    console.warn('[skills] Failed to merge skills config:', error);
  }
}

/** Restores the packages of a skill from the program's copy. Returns whether that was possible. */
export async function repairSkillFromBundled(
  skillDir: string,
  bundledRoot: string,
  placer: SkillPlacer,
): Promise<boolean> {
  const name = path.basename(skillDir);
  const directory = path.join(bundledRoot, name);
  if (directory === skillDir || !fs.existsSync(directory)) return false;
  if (!fs.existsSync(path.join(directory, 'node_modules'))) {
    console.log(`[skills] Bundled ${name} does not have node_modules, skipping repair`);
    return false;
  }
  try {
    await placer.replace(
      path.dirname(skillDir),
      { directory, name, onTopOf: skillDir },
      { existing: skillDir, keepOrigin: true },
    );
    console.log(`[skills] Repaired ${name} from the bundled copy`);
    return true;
  } catch (error) {
    console.warn(`[skills] Failed to repair ${name}:`, error);
    return false;
  }
}

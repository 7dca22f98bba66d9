import fs from 'node:fs';
import path from 'node:path';
import { cpRecursiveSync } from '@main/ground/copyTree';
import { readJsonFile } from '@main/ground/files';
import { errorText } from '@shared/errorText';
import type { SkillStatusEntry } from '@shared/runtime';
import type { DetectedRuntimeSkill } from '@shared/skills/records';
import { isInside } from '../install/paths';
import type { SkillStore } from './skillStore';

/** What the runtime says of its skills. */
export interface SkillStatusReport {
  skills?: Partial<SkillStatusEntry>[];
}

/** The source of skills from directories that the configuration names, ours among them. */
const EXTRA_SOURCE = 'openclaw-extra';

const skillIdOf = ({ skillKey, baseDir }: Partial<SkillStatusEntry>) =>
  skillKey || (baseDir ? path.basename(baseDir) : '');

const isOwn = (store: SkillStore, baseDir: string) => {
  const [root, directory] = [path.resolve(store.getSkillsRoot()), path.resolve(baseDir)];
  return directory === root || isInside(root, directory);
};

/** Skills of the runtime's plug-ins can't be deleted here. */
export function updatePluginSkillIdsFromReport(store: SkillStore, { skills = [] }: SkillStatusReport): void {
  const foreign = skills.filter(
    ({ source, baseDir }) => source === EXTRA_SOURCE && !(baseDir && isOwn(store, baseDir)),
  );
  store.setPluginSkillIds(foreign.map(skillIdOf).filter(Boolean));
}

/** Finds skills that only the runtime has. Never throws. */
export function detectSkillsFromOpenClaw(store: SkillStore, report: SkillStatusReport) {
  try {
    return { skills: findMissing(store, report) };
  } catch (error) {
    return { skills: [], error: errorText(error, 'Detection failed') };
  }
}

function findMissing(store: SkillStore, report: SkillStatusReport): DetectedRuntimeSkill[] {
  const installed = new Set(store.listSkills().map(({ id }) => id));
  return report
    .skills!.filter(
      entry =>
        !entry.bundled &&
        entry.source !== EXTRA_SOURCE &&
        !isOwn(store, entry.baseDir!) &&
        !installed.has(skillIdOf(entry)),
    )
    .map(({ name = '', description = '', baseDir = '', disabled = false, ...entry }) => ({
      name,
      description,
      skillKey: skillIdOf({ ...entry, baseDir }),
      baseDir,
      disabled,
    }));
}

/** Copies skills that only the runtime has. Returns their ids. Never throws. */
export function syncSkillsFromOpenClaw(store: SkillStore, report: SkillStatusReport) {
  try {
    const { skills } = detectSkillsFromOpenClaw(store, report);
    const root = store.ensureSkillsRoot();
    return { synced: skills.filter(skill => copySkill(store, root, skill)).map(({ skillKey }) => skillKey) };
  } catch (error) {
    return { synced: [], error: errorText(error, 'Sync failed') };
  }
}

function copySkill(store: SkillStore, root: string, { skillKey, baseDir, disabled }: DetectedRuntimeSkill): boolean {
  const source = path.resolve(baseDir);
  const target = path.join(root, skillKey);
  const isPlainName = !/[\\/]/.test(skillKey) && !/^\.{1,2}$/.test(skillKey);
  if (!isPlainName || !fs.existsSync(source) || fs.existsSync(target)) return false;
  cpRecursiveSync(source, target);
  try {
    const file = path.join(target, '_meta.json');
    // Deleting the skill also deletes it there, or it would be found again.
    const meta = { ...readJsonFile(file), openclawSourceDir: source };
    fs.writeFileSync(file, `${JSON.stringify(meta, null, 2)}\n`);
  } catch {
    // The skill works without it.
  }
  if (disabled) store.setEnabled(skillKey, false);
  return true;
}

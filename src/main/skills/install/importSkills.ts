import fs from 'node:fs';
import path from 'node:path';
import type { SkillStore } from '../store/skillStore';
import type { SkillPlacer } from './place';

export interface SkillImport {
  /** The ids of the skills that are in place. */
  copied: string[];
  /** False if a skill could not be copied or removed. */
  isComplete: boolean;
}

/**
 * Copies all skills of a directory that is trusted, without questions. To "overwrite" removes all others. To "merge"
 * keeps them, and the files that the new version of a skill doesn't have.
 */
export async function importSkills(
  directory: string,
  mode: 'merge' | 'overwrite',
  store: SkillStore,
  placer: SkillPlacer,
): Promise<SkillImport> {
  const root = store.ensureSkillsRoot();
  // Read before anything is removed, because this can fail.
  const names = listDirectories(directory);
  const result: SkillImport = { copied: [], isComplete: true };
  const attempt = async (what: string, name: string, step: () => Promise<unknown>) => {
    try {
      await step();
      return true;
    } catch (error) {
      result.isComplete = false;
      console.warn(`[Enterprise] failed to ${what} "${name}":`, error);
      return false;
    }
  };
  if (mode === 'overwrite') {
    for (const name of listDirectories(root)) {
      const removal = () => fs.promises.rm(path.join(root, name), { recursive: true, force: true });
      await attempt('remove existing skill', name, removal);
    }
  }
  for (const name of names) {
    const source = path.join(directory, name);
    const target = path.join(root, name);
    const skill = { directory: source, name, ...(fs.existsSync(target) && { onTopOf: target }) };
    // The organisation's files take precedence, also over those that otherwise belong to the user.
    const copy = () => placer.replace(root, skill, { existing: source, keepOrigin: false });
    if (await attempt('copy skill', name, copy)) result.copied.push(name);
  }
  if (result.copied.length) {
    await attempt('update skills_state for', result.copied.join(', '), async () =>
      store.enableAll(result.copied, mode === 'merge'),
    );
  }
  return result;
}

const listDirectories = (directory: string) =>
  fs
    .readdirSync(directory, { withFileTypes: true })
    .filter(entry => entry.isDirectory())
    .map(({ name }) => name);

import fs from 'node:fs';
import path from 'node:path';
import { canBeSkill, SKILL_FILE_NAME } from '@shared/skills/folders';

const hasDefinition = (directory: string) => fs.existsSync(path.join(directory, SKILL_FILE_NAME));

/**
 * Returns the skill folders in a directory and follows links. If the directory itself is a skill, it contains no
 * others.
 */
export function listSkillDirs(root: string): string[] {
  if (hasDefinition(root)) return [root];
  let names: string[];
  try {
    names = fs.readdirSync(root);
  } catch {
    return [];
  }
  return names
    .filter(canBeSkill)
    .map(name => path.join(root, name))
    .filter(hasDefinition);
}

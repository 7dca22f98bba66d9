import fs from 'node:fs';
import path from 'node:path';

const hasDefinition = (directory: string) => fs.existsSync(path.join(directory, 'SKILL.md'));

/** The skills of a root, links followed. A root that is itself a skill holds no others. */
export function listSkillDirs(root: string): string[] {
  if (hasDefinition(root)) return [root];
  let names: string[];
  try {
    names = fs.readdirSync(root);
  } catch {
    return [];
  }
  return names.map(name => path.join(root, name)).filter(hasDefinition);
}

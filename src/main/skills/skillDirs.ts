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

/** Compares dotted numbers; what follows a number in its piece does not count. */
export function compareVersions(a: string, b: string): number {
  const [left, right] = [a, b].map(version => version.split('.').map(piece => Number.parseInt(piece, 10) || 0));
  const length = Math.max(left!.length, right!.length);
  for (let index = 0; index < length; index++) {
    const difference = (left![index] ?? 0) - (right![index] ?? 0);
    if (difference) return Math.sign(difference);
  }
  return 0;
}

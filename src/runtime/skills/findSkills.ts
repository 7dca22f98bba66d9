import { type Dirent, realpathSync } from 'node:fs';
import { readdir, readFile, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { RoutableSkill } from '@shared/skills/routingPrompt';

const DEFINITION = 'SKILL.md';
/** Skills can be grouped in folders. The folder of a skill is not searched any further. */
const MAX_DEPTH = 3;

export interface FoundSkill extends RoutableSkill {
  directory: string;
}

interface Definition {
  stamp: string;
  name: string;
  description: string;
}

const known = new Map<string, Definition>();

/** Finds the skills in these directories and follows links. If an id appears twice, the first wins. */
export async function findSkills(roots: readonly string[]): Promise<FoundSkill[]> {
  const visited = new Set<string>();
  const found = await Promise.all(roots.map(root => skillDirectories(root, MAX_DEPTH, visited)));
  const skills = await Promise.all(found.flat().map(readSkill));
  const byId = new Map<string, FoundSkill>();
  for (const skill of skills) if (skill && !byId.has(skill.id)) byId.set(skill.id, skill);
  return [...byId.values()];
}

async function skillDirectories(directory: string, depth: number, visited: Set<string>): Promise<string[]> {
  let entries: Dirent[];
  try {
    const real = realpathSync(directory);
    if (visited.has(real)) return [];
    visited.add(real);
    entries = await readdir(directory, { withFileTypes: true });
  } catch {
    return [];
  }
  if (entries.some(entry => entry.name === DEFINITION)) return [directory];
  if (depth === 0) return [];
  const below = entries
    .filter(entry => (entry.isDirectory() || entry.isSymbolicLink()) && !/^\.|^node_modules$/.test(entry.name))
    .map(entry => join(directory, entry.name))
    .sort();
  return (await Promise.all(below.map(each => skillDirectories(each, depth - 1, visited)))).flat();
}

async function readSkill(directory: string): Promise<FoundSkill | undefined> {
  const skillPath = join(directory, DEFINITION);
  try {
    const { mtimeMs, size } = await stat(skillPath);
    const stamp = `${mtimeMs} ${size}`;
    let definition = known.get(skillPath);
    if (definition?.stamp !== stamp) {
      const { readSkillDefinition } = await import('@shared/skills/definition');
      const { name, description } = readSkillDefinition(await readFile(skillPath, 'utf8'), basename(directory));
      definition = { stamp, name, description };
      known.set(skillPath, definition);
    }
    const { name, description } = definition;
    return { id: basename(directory), name, description, skillPath, directory };
  } catch {
    return undefined;
  }
}

import { readdir, readFile, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { canBeSkill, SKILL_FILE_NAME } from '@shared/skills/folders';
import type { RoutableSkill } from '@shared/skills/routingPrompt';

export interface FoundSkill extends RoutableSkill {
  directory: string;
}

interface Definition {
  stamp: string;
  name: string;
  description: string;
}

const known = new Map<string, Definition>();

/**
 * Finds the skills directly in these directories and follows links. Deeper ones can't be switched off, because nobody
 * lists them. If an id appears twice, the first wins.
 */
export async function findSkills(roots: readonly string[]): Promise<FoundSkill[]> {
  const found = await Promise.all(roots.map(findIn));
  const byId = new Map<string, FoundSkill>();
  for (const skill of found.flat()) if (!byId.has(skill.id)) byId.set(skill.id, skill);
  return [...byId.values()];
}

async function findIn(root: string): Promise<FoundSkill[]> {
  const names = await readdir(root).catch((): string[] => []);
  const directories = names.includes(SKILL_FILE_NAME)
    ? [root]
    : names
        .filter(canBeSkill)
        .sort()
        .map(name => join(root, name));
  const skills = await Promise.all(directories.map(readSkill));
  return skills.filter(skill => skill !== undefined);
}

async function readSkill(directory: string): Promise<FoundSkill | undefined> {
  const skillPath = join(directory, SKILL_FILE_NAME);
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

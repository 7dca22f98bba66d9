import { type Dirent, type FSWatcher, lstatSync, readdirSync, readFileSync, realpathSync, watch } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { canBeSkill, SKILL_FILE_NAME } from '@shared/skills/folders';
import type { RoutableSkill } from '@shared/skills/routingPrompt';

type ReadDefinition = typeof import('@shared/skills/definition').readSkillDefinition;

export interface FoundSkill extends RoutableSkill {
  directory: string;
}

/** The skills of each directory, as long as nothing changes there. Every prompt needs them. */
const known = new Map<string, FoundSkill[]>();
/** The latest result, which stays the same array until a skill changes. */
let latest: { lists: FoundSkill[][]; skills: readonly FoundSkill[] } = { lists: [], skills: [] };

/**
 * Finds the skills directly in these directories and follows links. Deeper ones can't be switched off, because nobody
 * lists them. If an id appears twice, the first wins.
 */
export async function findSkills(roots: readonly string[]): Promise<readonly FoundSkill[]> {
  const { readSkillDefinition } = await import('@shared/skills/definition');
  // Hear of everything that has changed until now.
  await setImmediate();
  await setImmediate();
  const lists = roots.map(root => known.get(root) ?? findIn(root, readSkillDefinition));
  const isSame = lists.length === latest.lists.length && lists.every((list, at) => list === latest.lists[at]);
  if (!isSame) latest = { lists, skills: firstOfEachId(lists.flat()) };
  return latest.skills;
}

function firstOfEachId(skills: readonly FoundSkill[]): FoundSkill[] {
  const byId = new Map<string, FoundSkill>();
  for (const skill of skills) if (!byId.has(skill.id)) byId.set(skill.id, skill);
  return [...byId.values()];
}

function findIn(root: string, read: ReadDefinition): FoundSkill[] {
  let entries: Dirent[];
  try {
    entries = readdirSync(root, { withFileTypes: true });
  } catch {
    return [];
  }
  const folders = entries
    .filter(entry => !entry.isFile() && canBeSkill(entry.name))
    .map(({ name }) => join(root, name));
  // Watch first, so that no change is missed while they are read.
  const isWatched = watchOnce(root, folders, () => known.delete(root));
  const isSkill = entries.some(({ name }) => name === SKILL_FILE_NAME);
  const skills = (isSkill ? [root] : folders.sort()).flatMap(directory => readSkill(directory, read) ?? []);
  if (isWatched) known.set(root, skills);
  return skills;
}

/**
 * Calls back at the first change. Also watches folders that are no skills yet. Returns false if not everything can be
 * watched.
 */
function watchOnce(root: string, folders: string[], changed: () => void): boolean {
  const watchers: FSWatcher[] = [];
  const end = () => {
    for (const watcher of watchers) watcher.close();
    changed();
  };
  const own = new Set(folders);
  // Skills may write into their own folders.
  const isChange = (directory: string, name: string | null) =>
    !own.has(directory) || name === null || name === SKILL_FILE_NAME;
  try {
    for (const directory of new Set([root, ...folders, ...folders.flatMap(findLinkedFolder)])) {
      const watcher = watch(directory, { persistent: false }, (_event, name) => isChange(directory, name) && end());
      watchers.push(watcher.on('error', end));
    }
    return true;
  } catch {
    end();
    return false;
  }
}

/** A definition can be a link to a file somewhere else. */
function findLinkedFolder(folder: string): string[] {
  const file = join(folder, SKILL_FILE_NAME);
  return lstatSync(file, { throwIfNoEntry: false })?.isSymbolicLink() ? [dirname(realpathSync(file))] : [];
}

function readSkill(directory: string, read: ReadDefinition): FoundSkill | undefined {
  const skillPath = join(directory, SKILL_FILE_NAME);
  try {
    const { name, description } = read(readFileSync(skillPath, 'utf8'), basename(directory));
    return { id: basename(directory), name, description, skillPath, directory };
  } catch {
    return undefined;
  }
}

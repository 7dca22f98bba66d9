import fs from 'node:fs';
import path from 'node:path';
import { SKILL_FILE_NAME } from '@shared/skills/folders';
import { listSkillDirs } from '../store/listSkillDirs';

const SKILLS_DIR_NAME = 'SKILLs';
/** Somebody may choose the home directory, and expects an answer. */
const MAX_VISITED_ENTRIES = 50_000;

/** Finds the skills of a download. May return none. */
export function collectSkillDirsFromSource(source: string): string[] {
  const root = path.resolve(source);
  const named = listSkillDirs(path.join(root, SKILLS_DIR_NAME));
  if (named.length && !fs.existsSync(path.join(root, SKILL_FILE_NAME))) return named;
  const direct = listSkillDirs(root);
  return direct.length ? direct : collectSkillDirsRecursively(root);
}

/** Searches level by level, and not inside of a skill. */
function collectSkillDirsRecursively(root: string): string[] {
  const found: string[] = [];
  const queue = [root];
  let visited = 0;
  for (const directory of queue) {
    let entries: fs.Dirent[];
    try {
      entries = fs.readdirSync(directory, { withFileTypes: true });
    } catch {
      continue;
    }
    if (entries.some(({ name }) => name === SKILL_FILE_NAME)) {
      found.push(directory);
      continue;
    }
    visited += entries.length;
    if (visited > MAX_VISITED_ENTRIES) break;
    const below = entries.filter(
      entry => entry.isDirectory() && entry.name !== '.git' && entry.name !== 'node_modules',
    );
    queue.push(...below.map(entry => path.join(directory, entry.name)));
  }
  return found;
}

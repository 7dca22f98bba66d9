import path from 'node:path';
import { canBeSkill } from '@shared/skills/folders';

/** Resolves a path that comes from outside. Throws if it leads out of the root. */
export function resolveWithin(root: string, target: string): string {
  const base = path.resolve(root);
  const resolved = path.resolve(base, target);
  if (resolved !== base && !isInside(base, resolved)) throw new Error('Invalid target path');
  return resolved;
}

/** Compares whole parts of the path, so "skills-old" is not inside "skills". */
export const isInside = (root: string, file: string) =>
  file.startsWith(root.endsWith(path.sep) ? root : root + path.sep);

/** Returns a name for a skill's folder. The same folder always gets the same name, so an upgrade finds it. */
export function normalizeFolderName(name: string): string {
  const plain = name
    .replace(/[^\p{L}\p{N}_.-]+/gu, '-')
    .replace(/-+/g, '-')
    .replace(/^[.-]+|[.-]+$/g, '');
  if (!plain) return 'skill';
  return canBeSkill(plain) ? plain : plain.replaceAll('.', '-');
}

import fs from 'node:fs';
import path from 'node:path';

/** Returns the path without links. What does not exist yet is judged by the folder that it would be created in. */
export function resolveWorkspaceCandidatePath(candidate: string): string {
  const absolute = path.resolve(candidate);
  const missing: string[] = [];
  let existing = absolute;
  while (!fs.existsSync(existing)) {
    const parent = path.dirname(existing);
    if (parent === existing) return absolute;
    missing.unshift(path.basename(existing));
    existing = parent;
  }
  return path.join(fs.realpathSync(existing), ...missing);
}

export function isPathWithinWorkspaceRoots(candidate: string, roots: string[]): boolean {
  const resolved = resolveWorkspaceCandidatePath(candidate);
  return roots.some(root => {
    const relative = path.relative(resolveWorkspaceCandidatePath(root), resolved);
    return !relative.startsWith('..') && !path.isAbsolute(relative);
  });
}

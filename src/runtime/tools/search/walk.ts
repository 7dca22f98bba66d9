import { type Dirent, existsSync, readdirSync, readFileSync, realpathSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import { type IgnoreLayer, isIgnored, parseIgnoreFile } from './ignoreRules';

const NEVER_SEARCHED = new Set(['.git', 'node_modules']);

function layerOf(directory: string, outer: IgnoreLayer | undefined): IgnoreLayer | undefined {
  try {
    return { directory, rules: parseIgnoreFile(readFileSync(`${directory}/.gitignore`, 'utf8')), outer };
  } catch {
    return outer;
  }
}

/** Returns the directories from the repository's root down to `root`. Outside a repository, only `root`. */
function withinRepository(root: string): string[] {
  const way = [root];
  for (let directory = root; !existsSync(`${directory}/.git`); way.unshift(directory)) {
    const above = dirname(directory);
    if (above === directory) return [root];
    directory = above;
  }
  return way;
}

/**
 * Yields the relative paths of all files in a fixed order. Skips what nobody wants to search, unless `root` is inside
 * it.
 */
export function* filesBelow(root: string, depth = Number.POSITIVE_INFINITY): Generator<string> {
  const way = withinRepository(root);
  let layer: IgnoreLayer | undefined;
  let inside = root.split(/[\\/]/).some(name => NEVER_SEARCHED.has(name));
  for (const directory of way) {
    if (directory !== way[0]) inside ||= isIgnored(directory, true, layer);
    if (directory !== root) layer = layerOf(directory, layer);
  }
  yield* walk({ root, below: '', depth, layer, skipping: !inside, followLinks: true });
}

interface Step {
  root: string;
  below: string;
  /** The remaining levels, including this one. */
  depth: number;
  layer: IgnoreLayer | undefined;
  skipping: boolean;
  /** Links behind a link are not followed. */
  followLinks: boolean;
}

function* walk({ root, below, depth, layer: outer, skipping, followLinks }: Step): Generator<string> {
  const directory = below ? `${root}/${below}` : root;
  const layer = skipping ? layerOf(directory, outer) : undefined;
  for (const entry of entriesOf(directory)) {
    if (skipping && NEVER_SEARCHED.has(entry.name)) continue;
    const path = below ? `${below}/${entry.name}` : entry.name;
    const kind = entry.isSymbolicLink() ? linkedKind(`${root}/${path}`, root, followLinks) : kindOf(entry);
    if (!kind || (layer && isIgnored(`${root}/${path}`, kind === 'directory', layer))) continue;
    if (kind === 'file') yield path;
    else if (depth > 1) {
      const next = { root, below: path, depth: depth - 1, layer, skipping };
      yield* walk({ ...next, followLinks: followLinks && !entry.isSymbolicLink() });
    }
  }
}

function entriesOf(directory: string): Dirent[] {
  try {
    return readdirSync(directory, { withFileTypes: true }).sort((a, b) => (a.name < b.name ? -1 : 1));
  } catch {
    return [];
  }
}

const kindOf = (entry: { isFile(): boolean; isDirectory(): boolean }) =>
  entry.isFile() ? 'file' : entry.isDirectory() ? 'directory' : undefined;

function linkedKind(path: string, root: string, followLinks: boolean): 'file' | 'directory' | undefined {
  try {
    const kind = kindOf(statSync(path));
    if (kind !== 'directory') return kind;
    const target = `${realpathSync(path)}/`;
    // A target inside the directory is found anyway, and one around it would lead to an endless loop.
    const overlaps = target.startsWith(`${root}/`) || `${root}/`.startsWith(target);
    return followLinks && !overlaps ? kind : undefined;
  } catch {
    return undefined;
  }
}

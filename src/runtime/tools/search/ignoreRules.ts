import { globSource } from './globPattern';

export interface IgnoreRule {
  negated: boolean;
  directoriesOnly: boolean;
  /** Tests the path relative to the ignore file. */
  test: RegExp;
}

/** Parses an ignore file. The last matching rule wins. */
export function parseIgnoreFile(text: string): IgnoreRule[] {
  return text.split(/\r?\n/).flatMap(line => {
    let pattern = line.replace(/(?<!\\)\s+$/, '');
    if (!pattern || pattern.startsWith('#')) return [];
    const negated = pattern.startsWith('!');
    if (negated) pattern = pattern.slice(1);
    const directoriesOnly = pattern.endsWith('/');
    if (directoriesOnly) pattern = pattern.slice(0, -1);
    if (!pattern) return [];
    const anchored = pattern.includes('/');
    const source = globSource(pattern.replace(/^\//, ''), { braces: false });
    return [{ negated, directoriesOnly, test: new RegExp(`${anchored ? '^' : '(?:^|/)'}${source}$`) }];
  });
}

/** The ignore files that apply to a directory, the innermost first. */
export interface IgnoreLayer {
  directory: string;
  rules: IgnoreRule[];
  outer?: IgnoreLayer;
}

export function isIgnored(path: string, isDirectory: boolean, layer: IgnoreLayer | undefined): boolean {
  for (let current = layer; current; current = current.outer) {
    const below = path.slice(current.directory.length + 1);
    const rule = current.rules.findLast(
      ({ directoriesOnly, test }) => (isDirectory || !directoriesOnly) && test.test(below),
    );
    if (rule) return !rule.negated;
  }
  return false;
}

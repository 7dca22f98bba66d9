const literal = (char: string) => char.replace(/[\\^$.*+?()[\]{}|/]/, '\\$&');

/**
 * Converts a glob pattern into a regular expression for paths with "/". Braces are alternatives, except in ignore
 * files.
 */
export function globSource(pattern: string, { braces }: { braces: boolean }): string {
  let source = '';
  let depth = 0;
  for (let at = 0; at < pattern.length; at++) {
    const char = pattern[at]!;
    if (char === '*' && pattern[at + 1] === '*') {
      const whole = (at === 0 || pattern[at - 1] === '/') && pattern[at + 2] === '/';
      source += whole ? '(?:[^/]+/)*' : '.*';
      at += whole ? 2 : 1;
    } else if (char === '*') source += '[^/]*';
    else if (char === '?') source += '[^/]';
    else if (char === '\\' && at + 1 < pattern.length) source += literal(pattern[++at]!);
    else if (char === '[' && pattern.indexOf(']', at + 2) > 0) {
      const end = pattern.indexOf(']', at + 2);
      const set = pattern
        .slice(at + 1, end)
        .replace(/^!/, '^')
        .replace(/[\\[]/g, '\\$&');
      source += `[${set}]`;
      at = end;
    } else if (braces && char === '{' && pattern.includes('}', at)) {
      depth++;
      source += '(?:';
    } else if (depth && char === ',') source += '|';
    else if (depth && char === '}') {
      depth--;
      source += ')';
    } else source += literal(char);
  }
  return source + ')'.repeat(depth);
}

/** Returns a test for relative paths. A pattern without "/" is compared with the file name only. */
export function globTest(pattern: string): (path: string) => boolean {
  const source = globSource(pattern.replace(/^\.?\//, ''), { braces: true });
  const test = new RegExp(`${pattern.includes('/') ? '^' : '(?:^|/)'}(?:${source})$`);
  return path => test.test(path);
}

/** Returns how many levels deep matching files can be. */
export const globDepth = (pattern: string) =>
  pattern.includes('/') && !pattern.includes('**') ? pattern.split('/').length : Number.POSITIVE_INFINITY;

/** Splits patterns like "/etc/*.conf" into the directory and the rest. */
export function splitPattern(pattern: string): { directory?: string; pattern: string } {
  if (!/^(~?\/|\.\.|[a-z]:\/)/i.test(pattern)) return { pattern };
  const segments = pattern.split('/');
  const wild = segments.findIndex(segment => /[*?[{]/.test(segment));
  const at = wild < 0 ? segments.length - 1 : wild;
  return { directory: `${segments.slice(0, at).join('/')}/`, pattern: `./${segments.slice(at).join('/')}` };
}

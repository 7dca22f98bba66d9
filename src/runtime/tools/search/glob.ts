/*
 * Finds files whose paths match a glob pattern and lists them newest first. The pattern is split
 * into a directory and a rest, then `inSlices` drives a generator that walks the directory under a
 * time limit. Hits go into an array that both sides share, so what was found before a hang can
 * still be sorted and shown.
 */
import { statSync } from 'node:fs';
import { realpath, stat } from 'node:fs/promises';
import { RuntimeTool } from '@shared/runtime';
import { resolvePath, shownPath } from '../files/paths';
import { failure, textResult } from '../results';
import type { Tool } from '../types';
import { globDepth, globTest, splitPattern } from './globPattern';
import { hasHung, inSlices } from './inSlices';
import { filesBelow } from './walk';

const MAX_PATHS = 200;
export const SEARCH_LIMIT_MS = 30_000;

export const globTool: Tool = {
  name: RuntimeTool.Glob,
  description:
    `Finds files by name, newest first, at most ${MAX_PATHS}: "*.ts" at any depth, "src/**/*.{ts,tsx}" by path. ` +
    'Skips what .gitignore names.',
  parameters: {
    type: 'object',
    properties: {
      pattern: { type: 'string' },
      path: { type: 'string', description: 'Directory to search, if not the working directory' },
    },
    required: ['pattern'],
  },
  sideBySide: true,
  async run({ pattern, path = '.' }: { pattern: string; path?: string }, { cwd, stopped }) {
    const split = splitPattern(process.platform === 'win32' ? pattern.replaceAll('\\', '/') : pattern);
    const given = resolvePath(split.directory ?? '.', resolvePath(path, cwd));
    if (!(await stat(given).catch(() => undefined))?.isDirectory()) return failure(`${given} is not a directory.`);
    const root = await realpath(given);
    const found: Array<{ path: string; changed: number }> = [];
    const finished = await inSlices(findFiles(root, split.pattern, found), SEARCH_LIMIT_MS, stopped).catch(error => {
      if (hasHung(error)) return false;
      throw error;
    });

    // Sorting comes before the cut: of 250 hits, the newest 200 are shown and the note says 50
    // more.
    found.sort((a, b) => b.changed - a.changed);
    const notes: string[] = [];
    if (found.length > MAX_PATHS) notes.push(`[${found.length - MAX_PATHS} more; narrow the pattern down]`);
    if (!finished) notes.push('[not everything was searched: name a smaller directory]');
    const paths = found.slice(0, MAX_PATHS).map(file => shownPath(`${given}/${file.path}`, cwd));
    return textResult([...(paths.length ? paths : ['No file matches.']), ...notes].join('\n'));
  },
};

function* findFiles(root: string, pattern: string, found: { path: string; changed: number }[]) {
  const matches = globTest(pattern);
  for (const path of filesBelow(root, globDepth(pattern))) {
    if (matches(path)) {
      // A file can vanish after the walk has named it. It then counts as the oldest.
      const changed = statSync(`${root}/${path}`, { throwIfNoEntry: false })?.mtimeMs ?? 0;
      found.push({ path, changed });
    }
    // Also reached for paths that don't match, so that a search without hits still hands back
    // control.
    yield;
  }
}

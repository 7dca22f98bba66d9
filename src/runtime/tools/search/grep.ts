import { realpath, stat } from 'node:fs/promises';
import { RuntimeTool } from '@shared/runtime';
import { resolvePath, shownPath } from '../files/paths';
import { failure, textResult } from '../results';
import type { Tool } from '../types';
import { SEARCH_LIMIT_MS } from './glob';
import { globTest } from './globPattern';
import { inSlices } from './inSlices';
import { searchFile } from './searchFile';
import { filesBelow } from './walk';

const MAX_MATCHES = 200;
const MAX_CONTEXT = 20;

interface GrepInput {
  pattern: string;
  path?: string;
  glob?: string;
  ignoreCase?: boolean;
  context?: number;
}

export const grepTool: Tool = {
  name: RuntimeTool.Grep,
  description:
    `Finds lines by a regular expression (JavaScript) in the text files of a directory, or in one file; at most ${MAX_MATCHES}. ` +
    'Skips what .gitignore names.',
  parameters: {
    type: 'object',
    properties: {
      pattern: { type: 'string' },
      path: { type: 'string' },
      glob: { type: 'string', description: 'Only files like this, such as "*.py"' },
      ignoreCase: { type: 'boolean' },
      context: { type: 'integer', minimum: 0, maximum: MAX_CONTEXT, description: 'Lines to show around each' },
    },
    required: ['pattern'],
  },
  sideBySide: true,
  async run({ pattern, path = '.', glob, ignoreCase, context = 0 }: GrepInput, { cwd, stopped }) {
    let regExp: RegExp;
    try {
      regExp = new RegExp(pattern, ignoreCase ? 'im' : 'm');
    } catch (error) {
      return failure(`${(error as Error).message}. Put a backslash before characters that are meant as they stand.`);
    }
    const given = resolvePath(path, cwd);
    const stats = await stat(given).catch(() => undefined);
    if (!stats?.isFile() && !stats?.isDirectory()) return failure(`There is no file or directory ${path}.`);

    const root = await realpath(given);
    const found = { lines: [] as string[], matches: 0 };
    const files = stats.isFile() ? [''] : filesBelow(root);
    const search = findLines({ files, glob, regExp, context }, found, file => ({
      real: file ? `${root}/${file}` : root,
      shown: shownPath(file ? `${given}/${file}` : given, cwd),
    }));
    let finished: boolean;
    try {
      finished = await inSlices(search, SEARCH_LIMIT_MS, stopped);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ERR_SCRIPT_EXECUTION_TIMEOUT') throw error;
      return failure('This pattern takes too long to match. Write it without a repetition inside a repetition.');
    }
    if (found.matches > MAX_MATCHES)
      found.lines.push(`[only the first ${MAX_MATCHES} matches; narrow the search down]`);
    if (!finished) found.lines.push('[not everything was searched: name a smaller directory]');
    return textResult(found.lines.join('\n') || 'No line matches.');
  },
};

function* findLines(
  { files, glob, regExp, context }: { files: Iterable<string>; glob?: string; regExp: RegExp; context: number },
  found: { lines: string[]; matches: number },
  name: (file: string) => { real: string; shown: string },
) {
  const wanted = glob ? globTest(glob) : () => true;
  for (const file of files) {
    if (file && !wanted(file)) {
      yield;
      continue;
    }
    const { real, shown } = name(file);
    for (const lines of searchFile(real, regExp, context)) {
      let before: number | undefined;
      for (const { number, text, matches } of lines) {
        if (matches && ++found.matches > MAX_MATCHES) return;
        if (context && before !== number - 1 && found.lines.length) found.lines.push('--');
        before = number;
        found.lines.push(`${shown}${matches ? ':' : '-'}${number}${matches ? ':' : '-'}${text}`);
      }
      yield;
    }
  }
}

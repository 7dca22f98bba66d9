/*
 * Searches one file, or the files below a directory, line by line for a regular expression. `run`
 * gives `findLines` an iterator of files and a `Found` object, which collects the output until the
 * files or a limit run out. If the pattern hangs on a file, `run` notes its name and starts
 * `findLines` again with the same two objects, so the search goes on with the next file and keeps
 * its earlier lines.
 */
import { realpath, stat } from 'node:fs/promises';
import { RuntimeTool } from '@shared/runtime';
import { MAX_CHARS } from '../files/page';
import { resolvePath, shownPath } from '../files/paths';
import { failure, textResult } from '../results';
import type { Tool } from '../types';
import { SEARCH_LIMIT_MS } from './glob';
import { globTest } from './globPattern';
import { hasHung, inSlices } from './inSlices';
import { MAX_MATCHES, searchFile } from './searchFile';
import { filesBelow } from './walk';

const MAX_CONTEXT = 20;
/** If more files than this take too long, the pattern is the cause. */
const MAX_STUCK_FILES = 5;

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
      // A leading `.*` changes nothing, but takes forever on very long lines.
      regExp = new RegExp(pattern.replace(/^\^?\.\*\??/, ''), ignoreCase ? 'im' : 'm');
    } catch (error) {
      return failure(`${(error as Error).message}. Put a backslash before characters that are meant as they stand.`);
    }
    const given = resolvePath(path, cwd);
    const stats = await stat(given).catch(() => undefined);
    if (!stats?.isFile() && !stats?.isDirectory()) return failure(`There is no file or directory ${path}.`);

    const root = await realpath(given);
    const found: Found = { lines: [], chars: 0, matches: 0 };
    // A single file is searched as the empty path: `name` turns it into the root itself, and
    // `findLines` doesn't apply the glob to it.
    const files = stats.isFile() ? [''].values() : filesBelow(root);
    const name = (file: string) => ({
      real: file ? `${root}/${file}` : root,
      shown: shownPath(file ? `${given}/${file}` : given, cwd),
    });
    const stuck: string[] = [];
    // Set once, before the loop, so that restarts after a hang share the 30 seconds instead of
    // getting new ones.
    const end = performance.now() + SEARCH_LIMIT_MS;
    // Stays undefined while a hang has cut the search short, which makes the loop try again. Both
    // true and false end it.
    let finished: boolean | undefined;
    while (finished === undefined) {
      try {
        const search = findLines({ files, glob, regExp, context }, found, name);
        finished = await inSlices(search, end - performance.now(), stopped);
      } catch (error) {
        if (!hasHung(error)) throw error;
        // The hang came while the next path was being fetched, so no file can be blamed.
        // `finished` is still undefined, which adds the note about an incomplete search below.
        if (found.file === undefined) break;
        stuck.push(name(found.file).shown);
        // With a single file there is nothing to go on with. In a directory, four stuck files are
        // skipped and listed, and the fifth ends the whole search.
        if (stats.isFile() || stuck.length === MAX_STUCK_FILES) {
          return failure('This pattern takes too long to match. Write it without a repetition inside a repetition.');
        }
      }
    }
    if (stuck.length) found.lines.push(`[the pattern takes too long in ${stuck.join(', ')}: not searched]`);
    if (found.chars > MAX_CHARS) found.lines.push('[the rest is left out; narrow the search down]');
    else if (found.matches > MAX_MATCHES)
      found.lines.push(`[only the first ${MAX_MATCHES} matches; narrow the search down]`);
    if (!finished) found.lines.push('[not everything was searched: name a smaller directory]');
    const nothing = /\\n|\n/.test(pattern)
      ? 'No line matches. Each line is looked at by itself, without its end: a pattern cannot reach over several.'
      : 'No line matches.';
    return textResult(found.lines.join('\n') || nothing);
  },
};

/**
 * The counts run on through restarts, so the limits hold for the whole call and not for each
 * attempt.
 */
interface Found {
  lines: string[];
  chars: number;
  matches: number;
  /** The file that is being searched. */
  file?: string;
}

/** Doesn't close `files`, so that another search can continue with the next one. */
function* findLines(
  { files, glob, regExp, context }: { files: Iterator<string>; glob?: string; regExp: RegExp; context: number },
  found: Found,
  name: (file: string) => { real: string; shown: string },
) {
  const wanted = glob ? globTest(glob) : () => true;
  for (;;) {
    // Cleared before the next path is fetched, or a hang there would be put down to the file
    // before.
    found.file = undefined;
    const next = files.next();
    if (next.done) return;
    const file = next.value;
    found.file = file;
    if (file && !wanted(file)) {
      yield;
      continue;
    }
    const { real, shown } = name(file);
    for (const lines of searchFile(real, regExp, context)) {
      let before: number | undefined;
      for (const { number, text, matches } of lines) {
        // The count goes one past the limit before stopping. That is how `run` tells that more
        // matches exist: exactly `MAX_MATCHES` brings no note.
        if (matches && ++found.matches > MAX_MATCHES) return;
        if (context && before !== number - 1 && found.lines.length) found.lines.push('--');
        before = number;
        const line = `${shown}${matches ? ':' : '-'}${number}${matches ? ':' : '-'}${text}`;
        found.chars += line.length;
        // The line that doesn't fit is counted but not added, so `run` sees the limit exceeded.
        if (found.chars > MAX_CHARS) return;
        found.lines.push(line);
      }
      yield;
    }
  }
}

/*
 * Builds the edit tool: it resolves the given path to its target, checks that this is a UTF-8 text
 * file of bearable size, applies the edits in memory, and only then replaces the file. Refused
 * edits and errors of the file system become failure results that the model can read. On success,
 * the positions from `applyEdits` are turned into numbered lines, so the model sees the outcome
 * without reading again. `seen` is shared with the caller and records which session knows which
 * state of a file.
 */
import { readFile, stat } from 'node:fs/promises';
import { RuntimeTool } from '@shared/runtime';
import { failure, textResult } from '../results';
import type { Tool } from '../types';
import { type Applied, applyEdits, type Edit, EditRefusal } from './applyEdits';
import { fileFailure } from './failures';
import { resolvePath, shownPath } from './paths';
import { replaceFile, targetOf } from './replaceFile';
import type { SeenFiles } from './seenFiles';
import { decodeText, looksBinary, notUtf8 } from './text';

const MAX_FILE_BYTES = 64 * 1024 * 1024;
const MAX_SHOWN_LINES = 80;
/** How many unchanged lines to show around a change. */
const AROUND = 1;

export function createEditTool(seen: SeenFiles): Tool {
  return {
    name: RuntimeTool.Edit,
    description:
      'Replaces exact pieces of a text file. Each oldText must occur exactly once, so take in enough of its surroundings, ' +
      'unless replaceAll is set. All edits are made, or none.',
    parameters: {
      type: 'object',
      properties: {
        path: { type: 'string' },
        edits: {
          type: 'array',
          minItems: 1,
          items: {
            type: 'object',
            properties: {
              oldText: { type: 'string' },
              newText: { type: 'string' },
              replaceAll: { type: 'boolean' },
            },
            required: ['oldText', 'newText'],
          },
        },
      },
      required: ['path', 'edits'],
    },
    async run({ path: given, edits }: { path: string; edits: Edit[] }, { cwd, sessionKey }) {
      const path = resolvePath(given, cwd);
      const shown = shownPath(path, cwd);
      try {
        // From here on the target is checked, read, replaced and looked up in `seen`, while
        // messages keep the path in its shown form.
        const file = await targetOf(path);
        const before = await stat(file);
        if (!before.isFile()) return failure(`${shown} is not a file.`);
        // The size is checked before reading, because the whole file is held in memory.
        if (before.size > MAX_FILE_BYTES) return failure(`${shown} is too large to edit here; use a command.`);
        const bytes = await readFile(file);
        if (looksBinary(bytes)) return failure(`${shown} is a binary file.`);
        const old = decodeText(bytes);
        if (old.encoding !== 'utf-8') return failure(notUtf8(shown, old.encoding));

        // This throws before anything is written, so the catch below can state that the file was
        // not changed.
        const applied = applyEdits(old.text, edits);
        // `before` describes the file ahead of the write. The write yields new stats, and without
        // recording them the session's knowledge would still refer to the replaced state.
        const known = seen.state(sessionKey, file, before) === 'current';
        const after = await replaceFile(file, (old.mark ? '\uFEFF' : '') + applied.text);
        // A session that had not read the whole file still has not.
        if (known) seen.see(sessionKey, file, after);
        return textResult(`Edited ${shown}:\n${changedLines(applied)}`);
      } catch (error) {
        if (error instanceof EditRefusal) return failure(`${shown} was not changed. ${error.message}`);
        return failure(await fileFailure(error as NodeJS.ErrnoException, path, shown));
      }
    },
  };
}

/** Returns the changed lines with their new numbers. */
export function changedLines({ text, changes }: Applied): string {
  const lines = text.split(/\r?\n/);
  const shown = new Set<number>();
  let index = 0;
  let line = 0;
  const lineAt = (place: number) => {
    for (let next = text.indexOf('\n', index); next >= 0 && next < place; next = text.indexOf('\n', index)) {
      index = next + 1;
      line++;
    }
    return line;
  };
  for (const { start, end } of changes) {
    const first = lineAt(start) - AROUND;
    const last = lineAt(end) + AROUND;
    for (let number = Math.max(0, first); number <= Math.min(last, lines.length - 1); number++) shown.add(number);
  }
  const numbers = [...shown].sort((a, b) => a - b);
  const rest = numbers.length - MAX_SHOWN_LINES;
  const texts = numbers.slice(0, MAX_SHOWN_LINES).map((number, at) => {
    const gap = at > 0 && numbers[at - 1] !== number - 1 ? '…\n' : '';
    return `${gap}${number + 1}: ${lines[number]!.slice(0, 300)}`;
  });
  return [...texts, ...(rest > 0 ? [`[${rest} more changed lines]`] : [])].join('\n');
}

/*
 * Creates a file or replaces a whole one. An existing file is overwritten only if `seen` says that
 * this session knows its current version and its bytes are UTF-8. The new text takes over the old
 * line ends and byte-order mark and goes to `replaceFile`. The stats that come back are recorded,
 * so the session can write again without reading its own text first.
 */
import { readFile, realpath, stat } from 'node:fs/promises';
import { RuntimeTool } from '@shared/runtime';
import { failure, textResult } from '../results';
import type { Tool } from '../types';
import { fileFailure } from './failures';
import { resolvePath, shownPath } from './paths';
import { replaceFile, targetOf } from './replaceFile';
import type { SeenFiles } from './seenFiles';
import { decodeText, notUtf8, withLineEndsOf } from './text';

export function createWriteTool(seen: SeenFiles): Tool {
  return {
    name: RuntimeTool.Write,
    description:
      'Creates a file, with its directories, or replaces the whole of one that you have read. To change a part, use edit.',
    parameters: {
      type: 'object',
      properties: { path: { type: 'string' }, content: { type: 'string' } },
      required: ['path', 'content'],
    },
    async run({ path: given, content }: { path: string; content: string }, { cwd, sessionKey }) {
      const path = resolvePath(given, cwd);
      const shown = shownPath(path, cwd);
      try {
        // Links are followed first: the rename in `replaceFile` would put a plain file in place of
        // a link, and `seen` is asked by the real path.
        const file = await targetOf(path);
        const before = await stat(file).catch(() => undefined);
        if (before && !before.isFile()) return failure(`${shown} is not a file.`);

        let text = content;
        if (before) {
          const state = seen.state(sessionKey, file, before);
          if (state === 'unread') return failure(`${shown} exists and you have not seen it: read it first.`);
          if (state === 'changed') return failure(`${shown} has changed since you read it: read it first.`);
          const old = decodeText(await readFile(file));
          if (old.encoding !== 'utf-8') return failure(notUtf8(shown, old.encoding));
          text = withLineEndsOf(old.text, content);
          // `decodeText` leaves the mark out of `old.text`, so it has to be put back, unless the
          // content brings its own.
          if (old.mark && !text.startsWith('\uFEFF')) text = `\uFEFF${text}`;
        }
        const after = await replaceFile(file, text);
        // Resolve links now that the directories exist.
        seen.see(sessionKey, await realpath(file), after);
        return textResult(`${before ? 'Replaced' : 'Created'} ${shown}.`);
      } catch (error) {
        return failure(await fileFailure(error as NodeJS.ErrnoException, path, shown));
      }
    },
  };
}

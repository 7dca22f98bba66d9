/*
 * Builds the tool with which an agent searches its notes, and puts what it finds into text for the
 * model. The index and the search are imported inside run, so they load with the first search and
 * not with the tool. Each run opens an index, searches it and closes it again, also when the
 * search throws. The flag is shared by all agents of the process: once it is set, no further tool
 * is built.
 */
import { errorText } from '@shared/errorText';
import { MAIN_AGENT_ID, type MemorySearchConfig, RuntimeTool } from '@shared/runtime';
import { log } from '../log';
import { cutMiddle, failure, textResult } from '../tools/results';
import type { Tool } from '../tools/types';
import { embeddingsOf } from './embeddings';
import { hasNotes, isMemoryOff, type MemoryOwner } from './files';

const RESULT_CHARS = 6_000;
const PASSAGE_CHARS = 1_400;

/** Set if the native module doesn't support this version of Node. */
let unavailable = false;

/** Returns undefined if there is nothing to search beyond what the prompt already contains. */
export function memorySearchTool(owner: MemoryOwner, config?: MemorySearchConfig): Tool | undefined {
  const { agentId, workspace, stateDir } = owner;
  if (unavailable || isMemoryOff(stateDir) || !hasNotes(workspace)) return undefined;
  return {
    name: RuntimeTool.MemorySearch,
    description:
      'Searches what you have written down on earlier days, and MEMORY.md. Use it when a task refers to earlier work, ' +
      'people or wishes; read shows more of a place that it finds.',
    parameters: {
      type: 'object',
      properties: { query: { type: 'string', description: 'A question, or words that the note would use' } },
      required: ['query'],
    },
    sideBySide: true,
    async run({ query }: { query: string }, { stopped }) {
      const [{ MemoryIndex }, { searchMemory }, { countRecalls }] = await Promise.all([
        import('./MemoryIndex'),
        import('./search'),
        import('./dreaming/signals'),
      ]);
      const embeddings = embeddingsOf(config);
      let index: Awaited<ReturnType<typeof MemoryIndex.open>>;
      try {
        index = await MemoryIndex.open(stateDir, agentId, workspace, { embeddings });
      } catch (error) {
        // A code that starts with SQLITE comes from the database, so later searches stay possible.
        // Other errors, also those without a code, set the flag.
        unavailable = !String((error as { code?: string }).code).startsWith('SQLITE');
        log('memory', `the notes cannot be searched: ${errorText(error)}`);
        return failure('The notes cannot be searched here. Look into them with grep.');
      }
      try {
        const found = await searchMemory(index, query, embeddings, stopped);
        if (!found.length) return textResult('Nothing of that is written down.');
        const texts = found.map(({ text }) => text);
        // Gets the full texts, including passages that inWords shortens or leaves out.
        if (agentId === MAIN_AGENT_ID) countRecalls(stateDir, agentId, texts);
        return textResult(inWords(found));
      } finally {
        index.close();
      }
    },
  };
}

interface Place {
  path: string;
  firstLine: number;
  lastLine: number;
  section: string;
  text: string;
}

function inWords(found: readonly Place[]): string {
  const parts: string[] = [];
  let left = RESULT_CHARS;
  for (const { path, firstLine, lastLine, section, text } of found) {
    const head = `${path}:${firstLine}-${lastLine}${section ? ` (${section})` : ''}`;
    const part = `${head}\n${cutMiddle(text, PASSAGE_CHARS / 2, PASSAGE_CHARS / 2)}`;
    // The 2 stands for the blank line between parts. Parts of 1,450 characters leave 6,000 - 4 ×
    // 1,452 = 192, so a fifth ends the list, even if a shorter one would follow.
    left -= part.length + 2;
    if (left < 0) break;
    parts.push(part);
  }
  return parts.join('\n\n');
}

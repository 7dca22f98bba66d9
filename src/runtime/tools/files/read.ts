import type { Stats } from 'node:fs';
import { type FileHandle, open, readdir, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { RuntimeTool } from '@shared/runtime';
import { failure, textResult } from '../results';
import type { Tool, ToolContext, ToolResult } from '../types';
import { fileFailure } from './failures';
import { bytesFromLine } from './findLines';
import { imageTypeOf } from './imageType';
import { MAX_CHARS, MAX_LINES, type Page, pageOf } from './page';
import { resolvePath, shownPath } from './paths';
import { targetOf } from './replaceFile';
import type { SeenFiles } from './seenFiles';
import { decodeText, looksBinary, wholeCharacters } from './text';

/** Larger files are searched for the wanted lines and never held whole. */
const WHOLE_FILE_BYTES = 16 * 1024 * 1024;
/** Room for a page of the widest characters. */
const PAGE_BYTES = MAX_CHARS * 4;
const MAX_ENTRIES = 500;

interface ReadInput {
  path: string;
  offset?: number;
  limit?: number;
}

export function createReadTool(seen: SeenFiles, maxImageBytes: number): Tool {
  return {
    name: RuntimeTool.Read,
    description:
      `Reads a text file by lines (at most ${MAX_LINES} lines or ${MAX_CHARS} characters at a time), shows an image, ` +
      'or lists a directory. In a long file, find the place with grep and read around it.',
    parameters: {
      type: 'object',
      properties: {
        path: { type: 'string' },
        offset: { type: 'integer', minimum: 1, description: 'First line, from 1' },
        limit: { type: 'integer', minimum: 1, description: 'Number of lines' },
      },
      required: ['path'],
    },
    sideBySide: true,
    async run(input: ReadInput, context) {
      const path = resolvePath(input.path, context.cwd);
      const shown = shownPath(path, context.cwd);
      try {
        const [stats, target] = await Promise.all([stat(path), targetOf(path)]);
        if (stats.isDirectory()) return await listDirectory(path, shown);
        // Pipes and devices may never end, or never begin.
        if (!stats.isFile()) return failure(`${shown} is a ${specialKind(stats)}, which cannot be read.`);
        const result = await readContent(path, stats, input, { shown, maxImageBytes, context });
        if (!result.isError) seen.see(context.sessionKey, target, stats);
        return result;
      } catch (error) {
        return failure(await fileFailure(error as NodeJS.ErrnoException, path, shown));
      }
    },
  };
}

const specialKind = (stats: Stats) => (stats.isFIFO() ? 'pipe' : stats.isSocket() ? 'socket' : 'device');

async function listDirectory(path: string, shown: string): Promise<ToolResult> {
  const entries = await readdir(path, { withFileTypes: true });
  const names = entries.map(entry => (entry.isDirectory() ? `${entry.name}/` : entry.name)).sort();
  const rest = names.length - MAX_ENTRIES;
  return textResult(
    [
      `${shown} is a directory with ${names.length} entries:`,
      ...names.slice(0, MAX_ENTRIES),
      ...(rest > 0 ? [`[${rest} more; narrow it down with glob]`] : []),
    ].join('\n'),
  );
}

async function readContent(
  path: string,
  stats: Stats,
  { offset = 1, limit }: ReadInput,
  { shown, maxImageBytes, context }: { shown: string; maxImageBytes: number; context: ToolContext },
): Promise<ToolResult> {
  const handle = await open(path);
  try {
    const whole = stats.size <= WHOLE_FILE_BYTES;
    const start = whole
      ? await readWhole(handle, stats.size)
      : await bytesFromLine(handle, 1, PAGE_BYTES, context.stopped);
    const imageType = imageTypeOf(start);
    if (imageType) {
      if (!context.seesImages) {
        return textResult(
          `${shown} is an image (${imageType}, ${stats.size} bytes); this model cannot look at images.`,
        );
      }
      if (stats.size > maxImageBytes) {
        return failure(
          `${shown} is an image of ${stats.size} bytes; at most ${maxImageBytes} can be shown. Scale it down.`,
        );
      }
      return {
        content: [
          { type: 'text', text: shown },
          { type: 'image', name: basename(path), mimeType: imageType, data: start },
        ],
      };
    }
    if (looksBinary(start)) {
      return failure(`${shown} is a binary file of ${stats.size} bytes. Use a command that knows its format.`);
    }
    if (whole) {
      const { text, encoding } = decodeText(start);
      return pageResult(pageOf(text, offset, limit), encoding);
    }

    const bytes = offset === 1 ? start : await bytesFromLine(handle, offset, PAGE_BYTES, context.stopped);
    const { text, encoding } = decodeText(wholeCharacters(bytes));
    const page = pageOf(text, 1, limit);
    return pageResult({ ...page, from: offset, to: offset - 1 + page.to, totalLines: undefined }, encoding);
  } finally {
    // Nobody has to wait for it.
    handle.close().catch(() => {});
  }
}

/** One step where the size still holds; reading to an unknown end takes three. */
async function readWhole(handle: FileHandle, size: number): Promise<Buffer> {
  const bytes = Buffer.allocUnsafe(size + 1);
  const { bytesRead } = await handle.read(bytes, 0, size + 1, 0);
  return bytesRead === size ? bytes.subarray(0, size) : handle.readFile();
}

/** `totalLines` is left out where counting them would mean reading the whole of a huge file. */
function pageResult(page: Omit<Page, 'totalLines'> & { totalLines?: number }, encoding: string): ToolResult {
  const { text, from, to, totalLines, cut } = page;
  if (totalLines === 0) return textResult('(empty file)');
  if (to < from) return failure(`There is no line ${from}${totalLines ? `; the file has ${totalLines}` : ''}.`);
  const notes: string[] = [];
  if (encoding !== 'utf-8') notes.push(`decoded from ${encoding}`);
  if (cut) notes.push(`line ${from} goes on for ${cut} more characters`);
  if (from > 1 || to !== totalLines) notes.push(`lines ${from} to ${to}${totalLines ? ` of ${totalLines}` : ''}`);
  if (to !== totalLines) notes.push(`go on with offset ${to + 1}`);
  return textResult(notes.length ? `${text}\n[${notes.join('; ')}]` : text);
}

/*
 * Builds the read tool, which answers with a page of text, an image or a directory listing. The
 * path is checked first, so that only regular files are opened for their content. The first bytes
 * then decide between image, binary and text. Files up to 16 MiB are loaded whole and paged in
 * memory; of larger ones only a slice from the wanted line is read, which is why their total
 * number of lines stays unknown. Successful reads of files are recorded in `seen` for the session.
 */
import { readFileSync, realpathSync, type Stats, statSync } from 'node:fs';
import { readdir, readFile, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { RuntimeTool } from '@shared/runtime';
import { failure, textResult } from '../results';
import type { Tool, ToolContext, ToolResult } from '../types';
import { fileFailure } from './failures';
import { bytesFromLine } from './findLines';
import { MAX_CHARS, MAX_LINES, type Page, pageOf } from './page';
import { resolvePath, shownPath } from './paths';
import type { SeenFiles } from './seenFiles';
import { decodeText, looksBinary, wholeCharacters } from './text';

/** The file was accessed a moment ago, so up to this size a synchronous read is the fastest. */
const AT_ONCE_BYTES = 256 * 1024;
/** Larger files are not loaded into memory as a whole. */
const WHOLE_FILE_BYTES = 16 * 1024 * 1024;
/** Enough for a page of the widest characters. */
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
        offset: { type: 'integer', description: 'First line, from 1' },
        limit: { type: 'integer', minimum: 1, description: 'Number of lines' },
      },
      required: ['path'],
    },
    sideBySide: true,
    async run(input: ReadInput, context) {
      const path = resolvePath(input.path, context.cwd);
      const shown = shownPath(path, context.cwd);
      try {
        // The disk of the run's directory is known to respond. Any other could block the whole program, so it is read
        // asynchronously.
        const stats = shown === path ? await stat(path) : statSync(path);
        // The `await` matters: without it, a rejection would bypass the catch below.
        if (stats.isDirectory()) return await listDirectory(path, shown);
        // Reading from pipes and devices may never end.
        if (!stats.isFile()) return failure(`${shown} is a ${specialKind(stats)}, which cannot be read.`);
        const result = await readContent(path, stats, input, { shown, maxImageBytes, context });
        // The real path is recorded, so that a file counts as the same one by whatever link it is
        // reached. The stats date from before the read, so a change made meanwhile is not taken
        // for known.
        if (!result.isError) seen.see(context.sessionKey, realpathSync.native(path), stats);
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
  // The kind is that of the entry itself, so a link to a directory gets no slash.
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
  { offset: given = 1, limit }: ReadInput,
  { shown, maxImageBytes, context }: { shown: string; maxImageBytes: number; context: ToolContext },
): Promise<ToolResult> {
  const { stopped, seesImages } = context;
  const offset = Math.max(1, given);
  const whole = stats.size <= WHOLE_FILE_BYTES;
  // For a large file, the first 200,000 bytes are enough to tell its kind, and they also serve as
  // the first page.
  const start = whole ? await readWhole(path, stats.size, stopped) : await bytesFromLine(path, 1, PAGE_BYTES, stopped);
  const imageType = imageTypeOf(start);
  if (imageType) {
    if (!seesImages) {
      return textResult(`${shown} is an image (${imageType}, ${stats.size} bytes); this model cannot look at images.`);
    }
    // Checked before the rest of a large image is loaded.
    if (stats.size > maxImageBytes) {
      return failure(
        `${shown} is an image of ${stats.size} bytes; at most ${maxImageBytes} can be shown. Scale it down.`,
      );
    }
    return {
      content: [
        { type: 'text', text: shown },
        { type: 'image', name: basename(path), mimeType: imageType, data: whole ? start : await readFile(path) },
      ],
    };
  }
  // The test for images has to come first, since their data can look binary as well.
  if (looksBinary(start)) {
    return failure(`${shown} is a binary file of ${stats.size} bytes. Use a command that knows its format.`);
  }
  if (whole) {
    const { text, encoding } = decodeText(start);
    return pageResult(pageOf(text, offset, limit), encoding);
  }

  // Line numbers are found by counting line feeds in the file, so a later offset needs a new pass
  // from its beginning.
  const bytes = offset === 1 ? start : await bytesFromLine(path, offset, PAGE_BYTES, stopped);
  // The slice ends after a fixed number of bytes, which may be in the middle of a character.
  const { text, encoding } = decodeText(wholeCharacters(bytes));
  const page = pageOf(text, 1, limit);
  // The page counts from 1 within the slice. With offset 1,200,001 and two lines, `page.to` is 2
  // and becomes 1,200,002. An empty slice gives 0, so `to` falls below `from`, which `pageResult`
  // reports as a missing line.
  return pageResult({ ...page, from: offset, to: offset - 1 + page.to, totalLines: undefined }, encoding);
}

/** Some system files report a size of 0, and can block. */
const readWhole = async (path: string, size: number, signal: AbortSignal) =>
  size > 0 && size <= AT_ONCE_BYTES ? readFileSync(path) : readFile(path, { signal });

/** Huge files have no `totalLines`, because counting would mean reading them completely. */
function pageResult(page: Omit<Page, 'totalLines'> & { totalLines?: number }, encoding: string): ToolResult {
  const { text, from, to, totalLines, cut } = page;
  if (totalLines === 0) return textResult('(empty file)');
  // For a file of one line and offset 5, `to` stays at 4.
  if (to < from) return failure(`There is no line ${from}${totalLines ? `; the file has ${totalLines}` : ''}.`);
  const notes: string[] = [];
  if (encoding !== 'utf-8') notes.push(`decoded from ${encoding}`);
  if (cut) notes.push(`line ${from} goes on for ${cut} more characters, which a command can show`);
  if (from > 1 || to !== totalLines) notes.push(`lines ${from} to ${to}${totalLines ? ` of ${totalLines}` : ''}`);
  if (to !== totalLines) notes.push(`go on with offset ${to + 1}`);
  return textResult(notes.length ? `${text}\n[${notes.join('; ')}]` : text);
}

/**
 * 'GIF8' covers both GIF87a and GIF89a. RIFF also holds other formats, such as WAV, so WebP needs
 * its second mark at byte 8.
 */
const SIGNATURES: Array<[type: string, test: (bytes: Buffer) => boolean]> = [
  ['image/png', bytes => bytes.readUInt32BE(0) === 0x89504e47],
  ['image/jpeg', bytes => bytes[0] === 0xff && bytes[1] === 0xd8 && bytes[2] === 0xff],
  ['image/gif', bytes => bytes.toString('latin1', 0, 4) === 'GIF8'],
  ['image/webp', bytes => bytes.toString('latin1', 0, 4) === 'RIFF' && bytes.toString('latin1', 8, 12) === 'WEBP'],
];

/** Detects the type by the content, because providers refuse images with a wrong type. */
function imageTypeOf(start: Buffer): string | undefined {
  // `readUInt32BE` throws on fewer than 4 bytes, and the mark of WebP ends at byte 12.
  if (start.length < 12) return undefined;
  return SIGNATURES.find(([, test]) => test(start))?.[0];
}

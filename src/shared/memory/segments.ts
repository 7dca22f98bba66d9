/** A list item or a paragraph of a memory file. Its text names it: no two entries say the same. */
export interface MemoryText {
  text: string;
  /** The heading above it, below the title. */
  section?: string;
}

/** A stretch of the file. The lines of all segments in order are the file. */
export interface MemorySegment {
  kind: 'verbatim' | 'entry';
  lines: string[];
  entry?: MemoryText;
}

export interface ParsedMemory {
  segments: MemorySegment[];
  /** The section that appended entries land in. */
  trailingSection?: string;
}

const FENCE = /^\s*(```|~~~)/;
const HEADING = /^(#{1,6})\s+(.+?)\s*#*\s*$/;
const TOP_LEVEL_BULLET = /^(?:[-*+]|\d+[.)])\s+/;
const ANY_BULLET = /^\s*(?:[-*+]|\d+[.)])\s+(.*)$/;

export const isBullet = (line: string) => ANY_BULLET.test(line);
const isBlank = (line: string) => line.trim() === '';

/** What a line says, without its list marker. */
export const lineText = (line: string) => (ANY_BULLET.exec(line)?.[1] ?? line).trim();

export function blockDisplayText(lines: string[]): string {
  const [first = '', ...rest] = lines;
  return [lineText(first), ...rest.map(line => line.trimEnd().replace(/^ {1,2}/, ''))].join('\n').trim();
}

/**
 * Cuts the file into entries (list items and paragraphs) and everything between them. Headings, comments, code and
 * blank lines are kept word for word, so that a change of one entry leaves the rest as people wrote it.
 */
export function parseMemorySegments(text: string): ParsedMemory {
  const segments: MemorySegment[] = [];
  let block: string[] | undefined;
  let blockSection: string | undefined;
  let verbatim: string[] = [];
  let section: string | undefined;
  let fence: 'none' | 'inBlock' | 'topLevel' = 'none';
  let inComment = false;

  function closeVerbatim() {
    if (verbatim.length) segments.push({ kind: 'verbatim', lines: verbatim });
    verbatim = [];
  }
  function closeBlock() {
    if (block) segments.push(makeEntrySegment(block, blockSection));
    block = undefined;
  }
  function openBlock(line: string) {
    closeBlock();
    closeVerbatim();
    block = [line];
    blockSection = section;
  }
  function keep(line: string) {
    closeBlock();
    verbatim.push(line);
  }

  for (const line of text.split(/\r?\n/)) {
    if (fence === 'inBlock') {
      block!.push(line);
      if (FENCE.test(line)) fence = 'none';
    } else if (fence === 'topLevel') {
      verbatim.push(line);
      if (FENCE.test(line)) fence = 'none';
    } else if (inComment) {
      verbatim.push(line);
      inComment = !line.includes('-->');
    } else if (/^\s*<!--/.test(line)) {
      keep(line);
      inComment = !line.includes('-->');
    } else if (FENCE.test(line)) {
      if (block && /^\s/.test(line)) {
        block.push(line);
        fence = 'inBlock';
      } else {
        keep(line);
        fence = 'topLevel';
      }
    } else if (isBlank(line)) {
      keep(line);
    } else if (HEADING.test(line)) {
      keep(line);
      const [, marks, title] = HEADING.exec(line)!;
      section = marks!.length > 1 ? title : undefined;
    } else if (TOP_LEVEL_BULLET.test(line)) {
      openBlock(line);
    } else if (block) {
      block.push(line);
    } else {
      openBlock(line);
    }
  }
  closeBlock();
  closeVerbatim();
  return { segments, trailingSection: section };
}

export function makeEntrySegment(lines: string[], section?: string): MemorySegment {
  const text = blockDisplayText(lines);
  if (!text) return { kind: 'entry', lines };
  return { kind: 'entry', lines, entry: { text, ...(section && { section }) } };
}

/** A user's text as one list item that parses back as one entry. */
export function serializeEntryLines(text: string): string[] {
  const [first, ...rest] = text
    .split(/\r\n|\r|\n/)
    .map(line => line.trimEnd())
    .filter(line => line !== '');
  if (first === undefined) throw new Error('Memory text is required');
  const head = first.trim();
  const below = rest.map(line => (/^\s/.test(line) ? line : `  ${line}`));
  // An open fence would take in every later entry.
  if (below.filter(line => FENCE.test(line)).length % 2) below.push('  ```');
  return [isBullet(head) ? head : `- ${head}`, ...below];
}

export const segmentsToContent = (segments: MemorySegment[]) => segments.flatMap(({ lines }) => lines).join('\n');

/** The text with more entries at its end, each on its own. An open paragraph there would swallow the first. */
export function appendBlocksToContent(content: string, blocks: string[][]): string {
  const added = `${blocks.map(lines => lines.join('\n')).join('\n')}\n`;
  if (!content.trim()) return content + added;
  const gap = content.endsWith('\n') ? '' : '\n';
  const lastLine = content.trimEnd().split('\n').at(-1)!;
  const endsInList = TOP_LEVEL_BULLET.test(lastLine) || /^\s/.test(lastLine);
  return `${content}${gap}${endsInList || /\n\s*\n$/.test(content) ? '' : '\n'}${added}`;
}

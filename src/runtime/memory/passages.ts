import { parseMemorySegments } from '@shared/memory/segments';

/** A part of a memory file about one thing. */
export interface Passage {
  text: string;
  /** The heading it stands under. */
  section: string;
  /** Counted from 1. */
  firstLine: number;
  lastLine: number;
}

const SAYS_NOTHING = /^\s*(#{1,6}\s.*|<!--.*|.*-->|-{3,})?$/;

/** Splits a file into its entries and the text between them. Headings and comments are no passages. */
export function passagesOf(content: string): Passage[] {
  const passages: Passage[] = [];
  let line = 1;
  let section = '';
  for (const { lines, entry } of parseMemorySegments(content).segments) {
    if (entry) section = entry.section ?? '';
    const first = lines.findIndex(each => !SAYS_NOTHING.test(each));
    const last = lines.findLastIndex(each => !SAYS_NOTHING.test(each));
    if (first >= 0) {
      const text = lines.slice(first, last + 1).join('\n');
      passages.push({ text, section, firstLine: line + first, lastLine: line + last });
    }
    line += lines.length;
  }
  return passages;
}

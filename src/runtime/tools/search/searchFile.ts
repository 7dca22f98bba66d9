import { isAscii } from 'node:buffer';
import { closeSync, openSync, readSync } from 'node:fs';
import { decodeText, looksBinary, wideEncoding } from '../files/text';

export interface FoundLine {
  number: number;
  text: string;
  /** False for context lines. */
  matches: boolean;
}

const BUFFER_BYTES = 1024 * 1024;
/** Files with a NUL in this part are binary. */
const LOOK_BYTES = 8 * 1024;
const LINE_FEED = 10;
const WIDE_LINE_FEEDS = { 'utf-16le': Buffer.from([LINE_FEED, 0]), 'utf-16be': Buffer.from([0, LINE_FEED]) };
const MAX_LINE_CHARS = 400;
export const MAX_MATCHES = 200;

const buffer = Buffer.allocUnsafeSlow(BUFFER_BYTES);

/** Yields the matching lines in chunks. Chunks without a match yield an empty list, so that the caller can pause. */
export function* searchFile(path: string, pattern: RegExp, context: number): Generator<FoundLine[]> {
  let position = 0;
  let number = 1;
  let wide: Wide;
  for (;;) {
    const read = readPiece(path, position);
    const bytes = buffer.subarray(0, read);
    if (position === 0) {
      wide = wideEncoding(bytes);
      if (looksBinary(bytes.subarray(0, LOOK_BYTES))) return;
    }
    const last = read < BUFFER_BYTES;
    // Cut the chunk at a line end, unless a single line is longer than the buffer.
    const piece = last ? bytes : bytes.subarray(0, endOfLines(bytes, wide) || read);
    const found = searchText(textOf(piece, wide), pattern, context, number);
    if (!last) number += countLines(piece, wide);
    position += piece.length;
    yield found;
    if (last) return;
  }
}

/** Opens the file for each chunk, because an interrupted search could not close it. */
function readPiece(path: string, position: number): number {
  let descriptor: number | undefined;
  try {
    descriptor = openSync(path, 'r');
    return readSync(descriptor, buffer, 0, BUFFER_BYTES, position);
  } catch {
    return 0;
  } finally {
    if (descriptor !== undefined) closeSync(descriptor);
  }
}

type Wide = ReturnType<typeof wideEncoding>;

function textOf(bytes: Buffer, wide: Wide): string {
  if (wide) return new TextDecoder(wide).decode(bytes);
  return isAscii(bytes) ? bytes.toString('latin1') : decodeText(bytes).text;
}

function searchText(text: string, pattern: RegExp, context: number, firstNumber: number): FoundLine[] {
  if (!pattern.test(text)) return [];
  const lines = text.split(/\r?\n/);
  if (lines.at(-1) === '') lines.pop();
  const hits: number[] = [];
  // Find one more than is shown, to know whether there are more.
  for (let index = 0; index < lines.length && hits.length <= MAX_MATCHES; index++) {
    if (pattern.test(lines[index]!)) hits.push(index);
  }
  const near = new Set(hits);
  for (const hit of hits) {
    for (let index = Math.max(0, hit - context); index <= Math.min(hit + context, lines.length - 1); index++)
      near.add(index);
  }
  const matching = new Set(hits);
  return [...near]
    .sort((a, b) => a - b)
    .map(index => ({
      number: firstNumber + index,
      text: shorten(lines[index]!, pattern),
      matches: matching.has(index),
    }));
}

/** Cuts a long line around the match. */
function shorten(line: string, pattern: RegExp): string {
  if (line.length <= MAX_LINE_CHARS) return line;
  const at = Math.max(0, line.search(pattern) - MAX_LINE_CHARS / 4);
  return `${at ? '…' : ''}${line.slice(at, at + MAX_LINE_CHARS)}…`;
}

/** Returns the end of the last complete line, or 0. */
function endOfLines(bytes: Buffer, wide: Wide): number {
  if (!wide) return bytes.lastIndexOf(LINE_FEED) + 1;
  const lineFeed = WIDE_LINE_FEEDS[wide];
  let at = bytes.lastIndexOf(lineFeed);
  // Only even positions count: at odd ones, the two bytes belong to different characters.
  while (at > 0 && at % 2) at = bytes.lastIndexOf(lineFeed, at - 1);
  return at < 0 ? 0 : at + 2;
}

function countLines(bytes: Buffer, wide: Wide): number {
  if (wide) return textOf(bytes, wide).split('\n').length - 1;
  let count = 0;
  for (let at = bytes.indexOf(LINE_FEED); at >= 0; at = bytes.indexOf(LINE_FEED, at + 1)) count++;
  return count;
}

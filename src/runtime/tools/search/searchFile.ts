import { isAscii } from 'node:buffer';
import { closeSync, openSync, readSync } from 'node:fs';
import { decodeText } from '../files/text';

export interface FoundLine {
  number: number;
  text: string;
  /** False for a line that only stands near a match. */
  matches: boolean;
}

const BUFFER_BYTES = 1024 * 1024;
/** A file with a NUL this early is no text. */
const LOOK_BYTES = 8 * 1024;
const LINE_FEED = 10;
const MAX_LINE_CHARS = 400;
export const MAX_MATCHES = 200;

const buffer = Buffer.allocUnsafeSlow(BUFFER_BYTES);

/**
 * The matching lines of a file, piece by piece; an empty list comes after a piece that holds none, so the caller can
 * pause in the middle of a huge file.
 */
export function* searchFile(path: string, pattern: RegExp, context: number): Generator<FoundLine[]> {
  let position = 0;
  let number = 1;
  for (;;) {
    const read = readPiece(path, position);
    if (position === 0 && buffer.subarray(0, Math.min(read, LOOK_BYTES)).includes(0)) return;
    const last = read < BUFFER_BYTES;
    // Whole lines only, unless a single one is longer than the buffer.
    const end = last ? read : buffer.subarray(0, read).lastIndexOf(LINE_FEED) + 1 || read;
    const piece = buffer.subarray(0, end);
    const found = searchPiece(piece, pattern, context, number);
    if (!last) number += countLines(piece);
    position += end;
    yield found;
    if (last) return;
  }
}

/** The file is open only while it is read: matching may be broken off from outside, and nobody would close it. */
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

function searchPiece(bytes: Buffer, pattern: RegExp, context: number, firstNumber: number): FoundLine[] {
  const text = isAscii(bytes) ? bytes.toString('latin1') : decodeText(bytes).text;
  if (!pattern.test(text)) return [];
  const lines = text.split(/\r?\n/);
  if (lines.at(-1) === '') lines.pop();
  const hits: number[] = [];
  // One more than is shown, so that it can be said that there are more.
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

/** Of an endless line, the part around the match. */
function shorten(line: string, pattern: RegExp): string {
  if (line.length <= MAX_LINE_CHARS) return line;
  const at = Math.max(0, line.search(pattern) - MAX_LINE_CHARS / 4);
  return `${at ? '…' : ''}${line.slice(at, at + MAX_LINE_CHARS)}…`;
}

function countLines(bytes: Buffer): number {
  let count = 0;
  for (let at = bytes.indexOf(LINE_FEED); at >= 0; at = bytes.indexOf(LINE_FEED, at + 1)) count++;
  return count;
}

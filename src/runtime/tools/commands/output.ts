import { closeSync, openSync, rmSync, writeSync } from 'node:fs';
import { stripVTControlCharacters } from 'node:util';
import { decodeText, wholeCharacters } from '../files/text';
import { cutMiddle } from '../results';

export const FIRST_CHARS = 10_000;
export const LAST_CHARS = 40_000;
export const MAX_FILE_BYTES = 64 * 1024 * 1024;

/** Enough for the characters shown, with escape sequences and wide characters. */
const HEAD_BYTES = 64 * 1024;
const TAIL_BYTES = 256 * 1024;
const WIDEST_CHAR_BYTES = 4;

/**
 * The output of a command. Only the beginning and the end are kept in memory. Longer output is also written to a file.
 */
export class CommandOutput {
  total = 0;
  private head: Buffer[] = [];
  private headBytes = 0;
  private tail: Buffer[] = [];
  private tailBytes = 0;
  private fileBytes = 0;
  private descriptor?: number;
  private fileFailed = false;

  constructor(private readonly path: string) {}

  /** The file with the whole output, if it was too long. */
  get file(): string | undefined {
    return this.fileBytes && !this.fileFailed ? this.path : undefined;
  }

  add(chunk: Buffer): void {
    this.total += chunk.length;
    this.keep(chunk);
    if (this.total > FIRST_CHARS + LAST_CHARS) this.save(chunk);
  }

  /** Returns the readable output from byte `from` on. Long output is cut in the middle. */
  text(from = 0): string {
    const tailStart = this.total - this.tailBytes;
    const whole = tailStart <= this.headBytes;
    const parts = from < this.headBytes ? [...this.head, ...this.tail] : this.tail;
    if (from >= this.headBytes || whole) {
      const skipped = from < this.headBytes ? from : Math.max(0, from - tailStart);
      return cutMiddle(readable(Buffer.concat(parts).subarray(skipped)), FIRST_CHARS, LAST_CHARS);
    }
    const first = readable(Buffer.concat(this.head).subarray(from)).slice(0, FIRST_CHARS);
    const last = readable(Buffer.concat(this.tail)).slice(-LAST_CHARS);
    return `${first}\n[… the middle of ${this.total} bytes left out …]\n${last}`;
  }

  /** Returns the last characters, to show the progress. */
  end(chars: number): string {
    const parts = [...this.head, ...this.tail];
    let from = parts.length;
    for (let bytes = 0; from > 0 && bytes < chars * WIDEST_CHAR_BYTES; ) bytes += parts[--from]!.length;
    return readable(Buffer.concat(parts.slice(from))).slice(-chars);
  }

  close(): void {
    if (this.descriptor !== undefined) closeSync(this.descriptor);
    this.descriptor = undefined;
  }

  private keep(chunk: Buffer): void {
    const toHead = chunk.subarray(0, HEAD_BYTES - this.headBytes);
    if (toHead.length) {
      this.head.push(toHead);
      this.headBytes += toHead.length;
    }
    if (toHead.length === chunk.length) return;
    this.tail.push(chunk.subarray(toHead.length));
    this.tailBytes += chunk.length - toHead.length;
    while (this.tailBytes - this.tail[0]!.length >= TAIL_BYTES) this.tailBytes -= this.tail.shift()!.length;
  }

  private save(chunk: Buffer): void {
    if (this.fileBytes >= MAX_FILE_BYTES || this.fileFailed) return;
    try {
      if (this.descriptor === undefined) {
        if (this.fileBytes) return;
        this.descriptor = openSync(this.path, 'wx', 0o600);
        for (const part of [...this.head, ...this.tail]) this.fileBytes += writeSync(this.descriptor, part);
        return;
      }
      this.fileBytes += writeSync(this.descriptor, chunk.subarray(0, MAX_FILE_BYTES - this.fileBytes));
    } catch {
      // If the disk is full, delete the file, but let the command continue.
      this.fileFailed = true;
      this.close();
      rmSync(this.path, { force: true });
    }
  }
}

/** Removes escape sequences. If a line was overwritten repeatedly, only its last state remains. */
export function readable(bytes: Buffer): string {
  const text = stripVTControlCharacters(decodeText(wholeCharacters(bytes)).text);
  return text.includes('\r') ? text.split('\n').map(lastState).join('\n') : text;
}

/** Returns the text after the last carriage return that is followed by text. */
function lastState(line: string): string {
  let end = line.length;
  while (line[end - 1] === '\r') end--;
  return line.slice(line.lastIndexOf('\r', end - 1) + 1, end);
}

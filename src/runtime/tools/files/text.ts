import { isUtf8 } from 'node:buffer';

export interface DecodedText {
  text: string;
  /** "utf-8", else what the bytes most likely are. */
  encoding: string;
  /** A byte-order mark stood in front; it is not part of `text`. */
  mark: boolean;
}

const UTF8_MARK = Buffer.from([0xef, 0xbb, 0xbf]);

export function decodeText(bytes: Buffer): DecodedText {
  if (isUtf8(bytes)) {
    const mark = bytes.subarray(0, 3).equals(UTF8_MARK);
    return { text: bytes.toString('utf8', mark ? 3 : 0), encoding: 'utf-8', mark };
  }
  const wide = wideEncoding(bytes);
  if (wide) return { text: new TextDecoder(wide).decode(bytes), encoding: wide, mark: true };
  try {
    return { text: new TextDecoder('gb18030', { fatal: true }).decode(bytes), encoding: 'gb18030', mark: false };
  } catch {
    return { text: new TextDecoder('windows-1252').decode(bytes), encoding: 'windows-1252', mark: false };
  }
}

export function wideEncoding(bytes: Buffer): 'utf-16le' | 'utf-16be' | undefined {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return 'utf-16le';
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return 'utf-16be';
}

export function looksBinary(start: Buffer): boolean {
  return !wideEncoding(start) && start.includes(0);
}

/** Gives `text` the line ends that the file has had: a file of CRLF lines stays one. */
export function withLineEndsOf(original: string, text: string): string {
  const crlf = original.includes('\r\n') && !/(^|[^\r])\n/.test(original);
  return crlf ? text.replace(/\r?\n/g, '\r\n') : text;
}

/** Only UTF-8 is ever written back: anything else could lose characters on the way. */
export const notUtf8 = (shown: string, encoding: string) =>
  `${shown} is not UTF-8 (it looks like ${encoding}) and was left as it is. Convert it first, with iconv for example.`;

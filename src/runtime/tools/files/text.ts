import { isUtf8 } from 'node:buffer';

export interface DecodedText {
  text: string;
  /** "utf-8" or the most likely other encoding. */
  encoding: string;
  /** Whether the file starts with a byte-order mark. `text` does not contain it. */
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

  const text = bytes.toString();
  if (isMostlyWhole(text)) return { text, encoding: 'damaged utf-8', mark: false };
  const encoding = comesInPairs(bytes) ? 'gb18030' : 'windows-1252';
  return { text: new TextDecoder(encoding).decode(bytes), encoding, mark: false };
}

/** With a wrong guess, most characters would be invalid. */
function isMostlyWhole(text: string): boolean {
  let [whole, broken] = [0, 0];
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at);
    if (code === 0xfffd) broken++;
    else if (code > 0x7f) whole++;
  }
  return whole > broken;
}

/** In Chinese encodings high bytes come in pairs. In European texts they are mostly single. */
function comesInPairs(bytes: Buffer): boolean {
  const mayPair = (byte: number | undefined) => byte !== undefined && byte > 0x80 && byte < 0xff;
  let [high, pairs] = [0, 0];
  for (let at = 0; at < bytes.length; at++) {
    if (bytes[at]! < 0x80) continue;
    high++;
    if (!mayPair(bytes[at]) || !mayPair(bytes[at + 1])) continue;
    at++;
    high++;
    pairs++;
  }
  return 3 * pairs > high;
}

/** Removes incomplete characters at both ends of a chunk. */
export function wholeCharacters(piece: Buffer): Buffer {
  const continues = (byte?: number) => byte !== undefined && (byte & 0xc0) === 0x80;
  let start = 0;
  while (start < 3 && continues(piece[start])) start++;
  let lead = piece.length - 1;
  while (lead > piece.length - 4 && continues(piece[lead])) lead--;
  const first = piece[lead] ?? 0;
  const length = first >= 0xf0 ? 4 : first >= 0xe0 ? 3 : first >= 0xc0 ? 2 : 1;
  return piece.subarray(start, lead + length > piece.length ? lead : piece.length);
}

export function wideEncoding(bytes: Buffer): 'utf-16le' | 'utf-16be' | undefined {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return 'utf-16le';
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return 'utf-16be';
}

export function looksBinary(start: Buffer): boolean {
  return !wideEncoding(start) && start.includes(0);
}

/** Uses the line ends of the original. If those are mixed or missing, the text stays as it is. */
export function withLineEndsOf(original: string, text: string): string {
  const hasCrlf = original.includes('\r\n');
  const hasLf = /(^|[^\r])\n/.test(original);
  if (hasCrlf === hasLf) return text;
  return text.replace(/\r?\n/g, hasCrlf ? '\r\n' : '\n');
}

/** Files in other encodings can't be written, because characters could be lost. */
export const notUtf8 = (shown: string, encoding: string) =>
  `${shown} is not UTF-8 (it looks like ${encoding}) and was left as it is. Convert it first, with iconv for example.`;

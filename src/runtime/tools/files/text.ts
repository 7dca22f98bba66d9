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

  const text = bytes.toString();
  if (isMostlyWhole(text)) return { text, encoding: 'damaged utf-8', mark: false };
  const encoding = comesInPairs(bytes) ? 'gb18030' : 'windows-1252';
  return { text: new TextDecoder(encoding).decode(bytes), encoding, mark: false };
}

/** In another encoding hardly a character would come out whole. */
function isMostlyWhole(text: string): boolean {
  let [whole, broken] = [0, 0];
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at);
    if (code === 0xfffd) broken++;
    else if (code > 0x7f) whole++;
  }
  return whole > broken;
}

/** Chinese characters take two high bytes each; in European texts a high byte mostly stands alone. */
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

/** A piece of a longer text without the halves of characters at its ends. */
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

/** Gives `text` the line ends that the file has had. Where it had both kinds or none, they come as they are. */
export function withLineEndsOf(original: string, text: string): string {
  const hasCrlf = original.includes('\r\n');
  const hasLf = /(^|[^\r])\n/.test(original);
  if (hasCrlf === hasLf) return text;
  return text.replace(/\r?\n/g, hasCrlf ? '\r\n' : '\n');
}

/** Only UTF-8 is ever written back: anything else could lose characters on the way. */
export const notUtf8 = (shown: string, encoding: string) =>
  `${shown} is not UTF-8 (it looks like ${encoding}) and was left as it is. Convert it first, with iconv for example.`;

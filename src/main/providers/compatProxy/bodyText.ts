/**
 * Turns the bytes of a request body into text by trying encodings from the surest to the least
 * sure. Byte order marks decide first, then strict UTF-8, then gb18030 on Windows. This lenient
 * decoder doesn't throw on malformed bytes but puts in replacement characters, so it also serves
 * as the last resort.
 */
const lenient = (encoding: string, bytes: Uint8Array) => new TextDecoder(encoding).decode(bytes);

function strict(encoding: string, bytes: Uint8Array): string | undefined {
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes);
  } catch {
    return undefined;
  }
}

const startsWith = (bytes: Uint8Array, ...mark: number[]) => mark.every((byte, index) => bytes[index] === byte);

/** Decodes a request body. On Windows, programs may use the system's code page. */
export function decodeRequestBody(bytes: Uint8Array, platform: NodeJS.Platform = process.platform): string {
  if (startsWith(bytes, 0xff, 0xfe)) return lenient('utf-16le', bytes);
  if (startsWith(bytes, 0xfe, 0xff)) return lenient('utf-16be', bytes);
  // UTF-8 goes before gb18030, which would also accept many valid UTF-8 bodies and garble them.
  const utf8 = strict('utf-8', bytes);
  if (utf8 !== undefined) return utf8;
  const gb18030 = platform === 'win32' ? strict('gb18030', bytes) : undefined;
  if (gb18030 === undefined) return lenient('utf-8', bytes);
  console.warn('[CoworkProxy] Decoded request body using gb18030 fallback');
  return gb18030;
}

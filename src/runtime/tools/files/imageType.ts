const SIGNATURES: Array<[type: string, test: (bytes: Buffer) => boolean]> = [
  ['image/png', bytes => bytes.readUInt32BE(0) === 0x89504e47],
  ['image/jpeg', bytes => bytes[0] === 0xff && bytes[1] === 0xd8 && bytes[2] === 0xff],
  ['image/gif', bytes => bytes.toString('latin1', 0, 4) === 'GIF8'],
  ['image/webp', bytes => bytes.toString('latin1', 0, 4) === 'RIFF' && bytes.toString('latin1', 8, 12) === 'WEBP'],
];

/** By what the file holds, not by its name: providers refuse an image that is not what it says. */
export function imageTypeOf(start: Buffer): string | undefined {
  if (start.length < 12) return undefined;
  return SIGNATURES.find(([, test]) => test(start))?.[0];
}

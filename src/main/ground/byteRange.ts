export interface ByteRange {
  start: number;
  /** The last byte, not the one after it. */
  end: number;
}

/** The first range of the header that the file can satisfy. */
export function parseByteRange(header: string | null | undefined, size: number): ByteRange | undefined {
  const [, unit, list] = header?.match(/^([^=]*)=([\s\S]*)$/) ?? [];
  if (size === 0 || unit?.trim().toLowerCase() !== 'bytes') return undefined;
  for (const piece of list!.split(',')) {
    const range = parsePiece(piece.trim(), size);
    if (range) return range;
  }
  return undefined;
}

function parsePiece(piece: string, size: number): ByteRange | undefined {
  const [, first = '', last = ''] = piece.match(/^(\d*)\s*-\s*(\d*)$/) ?? [];
  if (first === '') return Number(last) > 0 ? { start: Math.max(size - Number(last), 0), end: size - 1 } : undefined;
  const start = Number(first);
  const end = last === '' ? size - 1 : Math.min(Number(last), size - 1);
  return start < size && end >= start ? { start, end } : undefined;
}

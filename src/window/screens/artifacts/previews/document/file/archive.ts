import { DocumentFailure } from './failure';

const MIB = 1024 * 1024;
const MOST_UNPACKED = 512 * MIB;
/** The text of a document. Its pages take many times the room. */
const MOST_TEXT = 20 * MIB;

const ENTRY = 0x02014b50;
const END = 0x06054b50;
const END_LENGTH = 22;

interface ArchiveEntry {
  name: string;
  method: number;
  /** As the directory of the archive has them, which may not be true. */
  packedSize: number;
  size: number;
  /** Of its header in the archive. */
  offset: number;
}

/** Of the newer office formats, which are all archives. */
export async function checkOfficeFile(bytes: ArrayBuffer): Promise<void> {
  if (bytes.byteLength === 0) throw new DocumentFailure('artifactDocumentEmpty');
  if (isCompoundFile(bytes)) throw new DocumentFailure('artifactDocumentEncrypted');
  if (!isArchive(bytes)) throw new DocumentFailure('artifactDocumentDamaged');
  await checkArchive(bytes);
}

const startsWith = (bytes: ArrayBuffer, ...start: number[]) => {
  const head = new Uint8Array(bytes, 0, Math.min(start.length, bytes.byteLength));
  return start.every((byte, index) => head[index] === byte);
};
export const isArchive = (bytes: ArrayBuffer) => startsWith(bytes, 0x50, 0x4b, 3, 4);
/** What older programs write, and newer ones around a document with a password. */
const isCompoundFile = (bytes: ArrayBuffer) => startsWith(bytes, 0xd0, 0xcf, 0x11, 0xe0);

/**
 * Refuses what no preview can bear, before anything is unpacked for it. A directory may lie, so each entry is unpacked
 * once in passing, and only up to the size that it claims.
 */
export async function checkArchive(bytes: ArrayBuffer): Promise<void> {
  const entries = readDirectory(bytes);
  const total = entries.reduce((sum, { size }) => sum + size, 0);
  const text = entries.find(({ name }) => name === 'word/document.xml');
  if (total > MOST_UNPACKED || (text && text.size > MOST_TEXT)) throw new DocumentFailure('artifactDocumentTooLarge');
  for (const entry of entries) await checkEntry(bytes, entry);
}

function readDirectory(bytes: ArrayBuffer): ArchiveEntry[] {
  const view = new DataView(bytes);
  let end = bytes.byteLength - END_LENGTH;
  while (end >= 0 && view.getUint32(end, true) !== END) end--;
  if (end < 0) throw new DocumentFailure('artifactDocumentDamaged');

  const entries: ArchiveEntry[] = [];
  const count = view.getUint16(end + 10, true);
  let at = view.getUint32(end + 16, true);
  for (let i = 0; i < count; i++) {
    if (at + 46 > bytes.byteLength || view.getUint32(at, true) !== ENTRY)
      throw new DocumentFailure('artifactDocumentDamaged');
    const [nameLength, extraLength, commentLength] = [28, 30, 32].map(place => view.getUint16(at + place, true));
    const wide = wideNumbers(view, at + 46 + nameLength!, extraLength!);
    const read = (place: number) => {
      const value = view.getUint32(at + place, true);
      return value === 0xffffffff ? (wide.shift() ?? value) : value;
    };
    entries.push({
      name: new TextDecoder().decode(new Uint8Array(bytes, at + 46, nameLength)),
      method: view.getUint16(at + 10, true),
      size: read(24),
      packedSize: read(20),
      offset: read(42),
    });
    at += 46 + nameLength! + extraLength! + commentLength!;
  }
  return entries;
}

/** Some programs write every size into a field for large files, in the order in which it replaces the others. */
function wideNumbers(view: DataView, start: number, length: number): number[] {
  for (let at = start; at + 4 <= start + length; at += 4 + view.getUint16(at + 2, true)) {
    if (view.getUint16(at, true) !== 1) continue;
    const count = Math.floor(view.getUint16(at + 2, true) / 8);
    return Array.from({ length: count }, (_, index) => Number(view.getBigUint64(at + 4 + index * 8, true)));
  }
  return [];
}

async function checkEntry(bytes: ArrayBuffer, { method, packedSize, size, offset }: ArchiveEntry): Promise<void> {
  // Stored as it is, or in a way that no reader here knows.
  if (method !== 8) return;
  const header = new DataView(bytes, offset, 30);
  const start = offset + 30 + header.getUint16(26, true) + header.getUint16(28, true);
  const packed = new Uint8Array(bytes, start, Math.min(packedSize, bytes.byteLength - start));
  const unpacking = new DecompressionStream('deflate-raw');
  const writing = write(unpacking.writable.getWriter(), packed);
  const reader = unpacking.readable.getReader();
  let unpacked = 0;
  for (;;) {
    const { done, value } = await reader.read();
    if (done) break;
    unpacked += value.byteLength;
    if (unpacked <= size) continue;
    await reader.cancel();
    throw new DocumentFailure('artifactDocumentDamaged');
  }
  await writing;
}

/** In small pieces: each is unpacked in one go, to a thousand times its size. */
async function write(writer: WritableStreamDefaultWriter<BufferSource>, bytes: Uint8Array<ArrayBuffer>): Promise<void> {
  const PIECE = 16 * 1024;
  try {
    for (let at = 0; at < bytes.length; at += PIECE) await writer.write(bytes.subarray(at, at + PIECE));
    await writer.close();
  } catch {
    // The reader has the reason.
  }
}

import fs from 'node:fs';
import path from 'node:path';
import { type Entry, fromBufferPromise, getFileNameLowLevel, openPromise, validateFileName } from 'yauzl';
import { t } from './texts';

export const MAX_UNPACKED_BYTES = 1024 ** 3;
export const MAX_UNPACKED_ENTRIES = 50_000;
const LARGEST_IN_MEMORY = 32 * 1024 ** 2;

/** Counts what comes out of an archive. Its own figures may be wrong on purpose. */
export class UnpackBudget {
  private bytes = 0;
  private entries = 0;

  countEntry(): void {
    if (++this.entries > MAX_UNPACKED_ENTRIES) throw new Error(t('archiveTooLarge'));
  }

  countBytes(count: number): void {
    this.bytes += count;
    if (this.bytes > MAX_UNPACKED_BYTES) throw new Error(t('archiveTooLarge'));
  }
}

/** Throws if the entry would be written outside the folder that it is unpacked to. */
export function refuseLeadingOut(name: string): void {
  if (validateFileName(name)) throw new Error(t('archiveLeadsOut', { name }));
}

export interface ZipEntry {
  name: string;
  mode: number;
  /** What the archive says. An entry that is larger or smaller can't be read. */
  size: number;
}

/**
 * Unpacks files and folders. Leaves out links, because they could lead out of the folder. `check` sees each entry before
 * it is written, and throws if it breaks the caller's rules.
 */
export async function unpackZip(file: string, folder: string, check?: (entry: ZipEntry) => void): Promise<void> {
  const budget = new UnpackBudget();
  const zip = await openZip(file);
  try {
    if (zip.entryCount > MAX_UNPACKED_ENTRIES) throw new Error(t('archiveTooLarge'));
    for await (const entry of zip.eachEntry()) {
      const name = nameOf(entry);
      const mode = entry.externalFileAttributes >>> 16;
      check?.({ name, mode, size: entry.uncompressedSize });
      budget.countEntry();
      refuseLeadingOut(name);
      const target = path.join(folder, name);
      if (name.endsWith('/')) {
        fs.mkdirSync(target, { recursive: true });
        continue;
      }
      if ((mode & fs.constants.S_IFMT) === fs.constants.S_IFLNK) continue;
      fs.mkdirSync(path.dirname(target), { recursive: true });
      const output = fs.openSync(target, 'w', mode & 0o111 ? 0o755 : 0o644);
      try {
        for await (const chunk of await zip.openReadStreamPromise(entry)) {
          budget.countBytes(chunk.length);
          // Archives have thousands of small files, and opening a stream for each would take longer than the rest.
          fs.writeSync(output, chunk as Buffer);
        }
      } finally {
        fs.closeSync(output);
      }
    }
  } finally {
    zip.close();
  }
}

/** Reading piece by piece takes several times as long, but a large archive would fill the memory. */
async function openZip(file: string) {
  const options = { decodeStrings: false, autoClose: false };
  if ((await fs.promises.stat(file)).size > LARGEST_IN_MEMORY) return openPromise(file, options);
  return fromBufferPromise(await fs.promises.readFile(file), options);
}

/** Archives made on Windows in Chinese name their files in another encoding, and don't say so. */
function nameOf({ generalPurposeBitFlag, fileNameRaw, extraFields }: Entry): string {
  const isMarked = (generalPurposeBitFlag & 0x800) !== 0 || extraFields.some(({ id }) => id === 0x7075);
  if (isMarked) return getFileNameLowLevel(generalPurposeBitFlag, fileNameRaw, extraFields, false);
  // The old separator would be part of many Chinese characters, so it can only be replaced after decoding.
  return decode(fileNameRaw).replaceAll('\\', '/');
}

function decode(name: Buffer): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(name);
  } catch {
    return new TextDecoder('gb18030').decode(name);
  }
}

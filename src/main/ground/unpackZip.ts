import fs from 'node:fs';
import path from 'node:path';
import { type Entry, fromBufferPromise, getFileNameLowLevel, validateFileName } from 'yauzl';
import { t } from './texts';

export const MAX_UNPACKED_BYTES = 1024 ** 3;
export const MAX_UNPACKED_ENTRIES = 50_000;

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

/** Unpacks files and folders. Leaves out links, because they could lead out of the folder. */
export async function unpackZip(file: string, folder: string): Promise<void> {
  const budget = new UnpackBudget();
  // Reading an archive piece by piece takes several times as long.
  const zip = await fromBufferPromise(fs.readFileSync(file), { decodeStrings: false });
  try {
    if (zip.entryCount > MAX_UNPACKED_ENTRIES) throw new Error(t('archiveTooLarge'));
    for await (const entry of zip.eachEntry()) {
      budget.countEntry();
      const name = nameOf(entry);
      refuseLeadingOut(name);
      const target = path.join(folder, name);
      if (name.endsWith('/')) {
        fs.mkdirSync(target, { recursive: true });
        continue;
      }
      const mode = entry.externalFileAttributes >>> 16;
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

import fs from 'node:fs';
import type { ZipEntry } from '@main/ground/unpackZip';
import { t } from '../texts';

interface ZipLimits {
  maxEntries: number;
  maxExtractedBytes: number;
}

/** Returns a check for the entries of one archive. It counts them, and throws at the first that breaks a rule. */
export function createZipEntryValidator({ maxEntries, maxExtractedBytes }: ZipLimits = DEFAULT_LIMITS) {
  let entries = 0;
  let bytes = 0;
  return ({ name, mode, size }: ZipEntry): void => {
    if (leadsOut(name.replaceAll('\\', '/'))) throw new Error(t('zipLeadsOut'));
    if ((mode & fs.constants.S_IFMT) === fs.constants.S_IFLNK) throw new Error(t('zipHasLinks'));
    entries += 1;
    bytes += size;
    if (entries > maxEntries) throw new Error(t('zipHasTooManyFiles', { count: maxEntries }));
    if (bytes > maxExtractedBytes) throw new Error(t('zipTooLarge'));
  };
}

const DEFAULT_LIMITS: ZipLimits = { maxEntries: 5_000, maxExtractedBytes: 500 * 1024 * 1024 };

const leadsOut = (name: string) =>
  !name || name.includes('\0') || /^(\/|[a-z]:)/i.test(name) || name.split('/').includes('..');

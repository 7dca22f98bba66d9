import { createHash } from 'node:crypto';
import { collapseWhitespace } from '@shared/cowork/text';

/** What remains of a memory text when only its words count: no case, punctuation or layout. */
export function normalizeMemoryMatchKey(text: string): string {
  return collapseWhitespace(text.toLowerCase().replace(/[^\p{L}\p{N}\s]/gu, ' '));
}

/** Two texts with the same words in the same order have the same fingerprint. */
export function memoryFingerprint(text: string): string {
  return createHash('sha1').update(normalizeMemoryMatchKey(text), 'utf8').digest('hex');
}

import { createHash } from 'node:crypto';
import { collapseWhitespace } from '@shared/cowork/text';

/** Removes case, punctuation and layout. */
export function normalizeMemoryMatchKey(text: string): string {
  return collapseWhitespace(text.toLowerCase().replace(/[^\p{L}\p{N}\s]/gu, ' '));
}

/** Texts with the same words in the same order have the same fingerprint. */
export function memoryFingerprint(text: string): string {
  return createHash('sha1').update(normalizeMemoryMatchKey(text), 'utf8').digest('hex');
}

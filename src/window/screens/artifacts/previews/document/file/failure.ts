import type { TextKey } from '@window/texts';

export type DocumentFailureReason = Extract<TextKey, `artifactDocument${string}`>;

/** Why a document is not shown, as the key of a text: a worker has no texts of its own. */
export class DocumentFailure extends Error {
  constructor(readonly reason: DocumentFailureReason) {
    super(reason);
  }
}

/** What a reader cannot make sense of is damaged, whatever words it has for that. */
export function reasonOf(error: unknown): DocumentFailureReason {
  if (error instanceof DocumentFailure) return error.reason;
  console.warn('The document could not be read:', error);
  return 'artifactDocumentDamaged';
}

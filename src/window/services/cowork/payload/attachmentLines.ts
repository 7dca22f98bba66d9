import { splitAttachmentLines as splitLines } from '@shared/cowork/attachments/lines';
import { getFileName } from '@window/services/artifacts/fileKinds';
import type { CoworkDraftAttachment } from '@window/state/cowork';

/** A sent prompt in the user's own words, and the files below them as the composer holds them. */
export function splitAttachmentLines(prompt: string): { text: string; attachments: CoworkDraftAttachment[] } {
  const { text, attachments } = splitLines(prompt);
  return { text, attachments: attachments.map(attachment => ({ ...attachment, name: getFileName(attachment.path) })) };
}

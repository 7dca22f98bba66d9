import { splitAttachmentLines as splitLines } from '@shared/cowork/attachments/lines';
import { getFileName } from '@window/services/artifacts/fileKinds';
import type { CoworkDraftAttachment } from '@window/state/cowork';

/** Splits a sent prompt into the user's text and the attachments listed below it. */
export function splitAttachmentLines(prompt: string): { text: string; attachments: CoworkDraftAttachment[] } {
  const { text, attachments } = splitLines(prompt);
  return { text, attachments: attachments.map(attachment => ({ ...attachment, name: getFileName(attachment.path) })) };
}

/*
 * Turns the options of a prompt into the extra data stored with the user's message, keeping only
 * what is present.
 */
import type { CoworkTurnOptions } from '@main/cowork';
import { buildCoworkImageAttachmentPreviews } from '@shared/cowork/attachments/images';
import type { CoworkMessageMetadata } from '@shared/cowork/records';

/** What the user chose along with the prompt, as the message shows it. */
export function buildUserMessageMetadata(options: CoworkTurnOptions): CoworkMessageMetadata | undefined {
  const { messageSkillIds, kitIds, kitReferences, resolvedKitCapabilities } = options;
  const previews = buildCoworkImageAttachmentPreviews(options.imageAttachments);
  // Spreading undefined or 0 adds no key, so an empty skill list leaves nothing behind. Kit
  // references and capabilities are kept only when there is at least one kit id.
  const metadata: CoworkMessageMetadata = {
    ...(messageSkillIds?.length && { skillIds: messageSkillIds }),
    ...(kitIds?.length && {
      kitIds,
      ...(kitReferences && { kitReferences }),
      ...(resolvedKitCapabilities && { resolvedKitCapabilities }),
    }),
    ...(previews && { imageAttachmentPreviews: previews }),
    ...(options.selectedTextSnippets?.length && { selectedTextSnippets: options.selectedTextSnippets }),
    ...(options.browserAnnotations?.length && { browserAnnotations: options.browserAnnotations }),
  };
  // Gives undefined rather than an empty object.
  return Object.keys(metadata).length > 0 ? metadata : undefined;
}

import type { CoworkMessageMetadata } from '@shared/cowork/records';
import type { CoworkDraftAttachment } from '@window/state/cowork';
import { AttachmentCard } from '@window/widgets';

interface SentAttachmentsProps {
  metadata: CoworkMessageMetadata;
  files: readonly CoworkDraftAttachment[];
}

/** What a message was sent with, as it stood in the composer. */
export function SentAttachments({ metadata, files }: SentAttachmentsProps) {
  const attachments = [...listSentImages(metadata), ...files];
  if (attachments.length === 0) return null;
  return (
    <div className="mb-2 flex max-w-[85%] flex-wrap items-center justify-end gap-2">
      {attachments.map(attachment => (
        <AttachmentCard key={attachment.path} attachment={attachment} />
      ))}
    </div>
  );
}

/** Uses the stored previews. Messages of earlier versions only have the originals. */
function listSentImages({ imageAttachmentPreviews: previews, imageAttachments: originals }: CoworkMessageMetadata) {
  const images = [previews, originals].find(list => Array.isArray(list) && list.length > 0) ?? [];
  return images.map(({ name, mimeType, base64Data, localPath }, index) => ({
    path: localPath ?? `inline:${index}`,
    name,
    isImage: true,
    dataUrl: `data:${mimeType};base64,${base64Data}`,
  }));
}

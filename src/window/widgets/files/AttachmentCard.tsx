import type { CoworkDraftAttachment } from '@window/state/cowork';
import { FileCard } from './FileCard';
import { ImageCard } from './ImageCard';

export interface AttachmentCardProps {
  attachment: CoworkDraftAttachment;
  /** Extra text, such as the name by which the prompt refers to it. */
  label?: string;
  /** Receives the attachment's path. Without it the card has no remove button, as in sent messages. */
  onRemove?(path: string): void;
}

/** A file, folder or picture that goes with a message. */
export function AttachmentCard(props: AttachmentCardProps) {
  return props.attachment.isImage ? <ImageCard {...props} /> : <FileCard {...props} />;
}

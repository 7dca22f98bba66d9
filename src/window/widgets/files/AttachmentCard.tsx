import type { CoworkDraftAttachment } from '@window/state/cowork';
import { FileCard } from './FileCard';
import { ImageCard } from './ImageCard';

export interface AttachmentCardProps {
  attachment: CoworkDraftAttachment;
  /** What else the card says of it: its name in the prompt, say. */
  label?: string;
  /** Gets the attachment's path. Without it the card only shows, as in a message that was sent. */
  onRemove?(path: string): void;
}

/** A file, folder or picture that goes with a message. */
export function AttachmentCard(props: AttachmentCardProps) {
  return props.attachment.isImage ? <ImageCard {...props} /> : <FileCard {...props} />;
}

/*
 * Shows the attachments of a draft as cards that can be removed, with a note below if a picture
 * will go unseen. The parent passes in the attachments and their labels, while the prompt text is
 * read from the store. Removing a card writes the shortened list back to the store.
 */
import type { MediaMentionLabel } from '@window/services/cowork/payload';
import { t } from '@window/services/i18n';
import { type CoworkDraftAttachment, coworkSlice } from '@window/state/cowork';
import { useAppDispatch, useAppSelector } from '@window/state/store';
import { AttachmentCard } from '@window/widgets';
import { isImagePath } from './intake';

/**
 * Goes by the path's extension, because a picture attached as a plain file lacks the isImage flag.
 */
const isPlainPicture = ({ path, isImage }: CoworkDraftAttachment) => !isImage && isImagePath(path);

interface AttachmentStripProps {
  draftKey: string;
  attachments: CoworkDraftAttachment[];
  /**
   * Matched by object identity, so they must be built from the very objects in attachments: a copy
   * would show no label.
   */
  labels: readonly MediaMentionLabel[];
  /** Shown when pictures were attached as plain files for a model without vision. */
  hasUnseenImage: boolean;
}

/** The draft's attachments. While the user types "@", each shows the name by which the text can refer to it. */
export function AttachmentStrip({ draftKey, attachments, labels, hasUnseenImage }: AttachmentStripProps) {
  const dispatch = useAppDispatch();
  // An "@" anywhere in the text is enough. As the result is a boolean, typing changes it only when
  // the first "@" appears or the last one goes.
  const isMentioning = useAppSelector(({ cowork }) => !!cowork.draftPrompts[draftKey]?.includes('@'));
  if (attachments.length === 0) return null;

  const remove = (path: string) => {
    // The path identifies an attachment, both here and as the key of its card.
    const rest = attachments.filter(attachment => attachment.path !== path);
    dispatch(coworkSlice.actions.setDraftAttachments({ draftKey, attachments: rest }));
  };
  return (
    <>
      <div className="flex max-h-44 flex-wrap items-center gap-2 overflow-y-auto px-3 pt-3">
        {attachments.map(attachment => (
          <AttachmentCard
            key={attachment.path}
            attachment={attachment}
            label={isMentioning ? labels.find(label => label.attachment === attachment)?.label : undefined}
            onRemove={remove}
          />
        ))}
      </div>
      {hasUnseenImage && attachments.some(isPlainPicture) && (
        <p role="status" className="px-3 pt-2 text-small text-text-muted">
          {t('composerImageUnseen')}
        </p>
      )}
    </>
  );
}

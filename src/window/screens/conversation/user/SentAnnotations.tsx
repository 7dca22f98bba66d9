import type { BrowserAnnotationBatch } from '@shared/cowork/browserAnnotations';
import { useAppSelector } from '@window/state/store';
import { BrowserAnnotationAttachmentBadge } from '@window/widgets';

/** What the user marked on web pages for this message. Its pictures lie with the session. */
export function SentAnnotations({ batches }: { batches: BrowserAnnotationBatch[] }) {
  const sessionId = useAppSelector(({ cowork }) => cowork.currentSession?.id) ?? '';
  return (
    <div className="mb-1.5">
      <BrowserAnnotationAttachmentBadge draftKey={sessionId} batches={batches} align="right" readOnly />
    </div>
  );
}

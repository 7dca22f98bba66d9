/*
 * Shows a badge for the annotation batches of a draft and clears them together, both in the store
 * and in the files kept by the desktop side.
 */
import type { BrowserAnnotationBatch } from '@shared/cowork/browserAnnotations';
import { coworkSlice } from '@window/state/cowork';
import { store, useAppSelector } from '@window/state/store';
import { BrowserAnnotationAttachmentBadge } from '@window/widgets';

/**
 * Shared, because a new array on each call of the selector would look like a change and render
 * again.
 */
const NONE: BrowserAnnotationBatch[] = [];

/** What the user marked on web pages for the next message. */
export function DraftAnnotations({ draftKey }: { draftKey: string }) {
  const batches = useAppSelector(({ cowork }) => cowork.draftBrowserAnnotationBatches[draftKey] ?? NONE);
  // Batches without a mark do not bring up the badge, but clear covers them too.
  if (!batches.some(({ annotations }) => annotations.length > 0)) return null;
  const clear = () => {
    for (const { id: batchId } of batches) {
      void window.desktopBridge.artifact.deleteBrowserAnnotationBatchAssets({ draftKey, batchId });
    }
    store.dispatch(coworkSlice.actions.clearDraftBrowserAnnotationBatches(draftKey));
  };
  return (
    <div className="px-3 pt-3">
      <BrowserAnnotationAttachmentBadge draftKey={draftKey} batches={batches} onClear={clear} />
    </div>
  );
}

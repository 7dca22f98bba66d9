/*
 * Loads the stored screenshots of browser annotations as image attachments and writes each image's
 * position back into its annotation. Batches and annotations are walked in order, and one shared
 * image list supplies both file names and positions. The input objects stay unchanged, since
 * copies carry the new screenshot state.
 */
import type { BrowserAnnotationAssetStore } from '@main/browser';
import {
  type BrowserAnnotation,
  type BrowserAnnotationBatch,
  BrowserAnnotationScreenshotStatus,
} from '@shared/cowork/browserAnnotations';
import type { CoworkImageAttachment } from '@shared/cowork/records';

const { Ready, Failed } = BrowserAnnotationScreenshotStatus;

interface AnnotationImages {
  /** The annotations name the images that show them. */
  batches: BrowserAnnotationBatch[];
  images: CoworkImageAttachment[];
}

/** Reads the screenshots of the annotations. They are sent behind the user's own images, of which there are `before`. */
export async function readAnnotationImages(
  screenshots: Pick<BrowserAnnotationAssetStore, 'read'>,
  { sessionId, batches = [], before }: { sessionId: string; batches?: BrowserAnnotationBatch[]; before: number },
): Promise<AnnotationImages> {
  const images: CoworkImageAttachment[] = [];
  const withImage = async (batchId: string, annotation: BrowserAnnotation): Promise<BrowserAnnotation> => {
    // Annotations without a ready screenshot pass through untouched and use up no number.
    if (annotation.screenshot.status !== Ready) return annotation;
    const { asset } = annotation.screenshot;
    try {
      const identity = { draftKey: sessionId, batchId, annotationId: annotation.id, assetId: asset.assetId };
      const { dataUrl } = await screenshots.read(identity);
      images.push({ name: `annotation-${images.length + 1}.png`, mimeType: 'image/png', base64Data: dataUrl });
      // Counted after the push, so positions start at 1: with two user images before it, the first
      // screenshot is annotation-1.png at position 3.
      const transportImageIndex = before + images.length;
      return { ...annotation, screenshot: { status: Ready, asset: { ...asset, transportImageIndex } } };
    } catch (error) {
      console.warn(`[OpenClawRuntime] the screenshot ${asset.assetId} could not be read:`, error);
      // One unreadable screenshot doesn't stop the others. The push comes after the read, so a
      // failed read leaves no gap in the numbering.
      return { ...annotation, screenshot: { status: Failed, reason: 'capture-failed', failedAt: Date.now() } };
    }
  };
  const named: BrowserAnnotationBatch[] = [];
  for (const batch of batches) {
    const annotations: BrowserAnnotation[] = [];
    // One after the other, because each takes the next number.
    for (const annotation of batch.annotations) annotations.push(await withImage(batch.id, annotation));
    named.push({ ...batch, annotations });
  }
  return { batches: named, images };
}

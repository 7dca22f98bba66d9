import { BrowserAnnotationLimit, type BrowserAnnotationRect } from '@shared/cowork/browserAnnotations';

interface Size {
  width: number;
  height: number;
}

/** A part of the captured picture, in its pixels. */
export interface BrowserAnnotationCrop extends BrowserAnnotationRect {
  /** The margin around the target, in CSS pixels of the page. */
  padding: number;
}

/** Returns the part of the picture around the target, or undefined if the whole picture is to be kept. */
export function calculateBrowserAnnotationCrop(
  image: Size,
  viewport: Size,
  target: BrowserAnnotationRect | undefined,
  compact = false,
): BrowserAnnotationCrop | undefined {
  if (!target || !(target.width > 0 && target.height > 0 && viewport.width > 0 && viewport.height > 0)) {
    return undefined;
  }
  // The picture has more pixels than the viewport on a dense screen.
  const [scaleX, scaleY] = [image.width / viewport.width, image.height / viewport.height];
  const padding = compact ? BrowserAnnotationLimit.CompactCropPaddingPx : BrowserAnnotationLimit.CropPaddingPx;
  const left = Math.max(0, Math.floor((target.x - padding) * scaleX));
  const top = Math.max(0, Math.floor((target.y - padding) * scaleY));
  const right = Math.min(image.width, Math.ceil((target.x + target.width + padding) * scaleX));
  const bottom = Math.min(image.height, Math.ceil((target.y + target.height + padding) * scaleY));
  if (right <= left || bottom <= top) return undefined;
  return { x: left, y: top, width: right - left, height: bottom - top, padding };
}

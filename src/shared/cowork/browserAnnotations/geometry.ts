/*
 * Computes where an annotated target and its marker lie in the viewport after scrolling. The
 * marker position builds on the target's rectangle, so both follow the same choice between fixed,
 * document and captured coordinates.
 */
import type {
  BrowserAnnotationAnchor,
  BrowserAnnotationCapture,
  BrowserAnnotationPoint,
  BrowserAnnotationRect,
} from './records';

/** How far a marker lies inside its target at most. */
const MARKER_INSET_PX = 16;

export function markerOffset({ width, height }: BrowserAnnotationRect): BrowserAnnotationPoint {
  // A target 10 wide and 40 high gives x 5, its middle, and y 16.
  return { x: Math.min(MARKER_INSET_PX, width / 2), y: Math.min(MARKER_INSET_PX, height / 2) };
}

/** Returns where the target lies now that the page has been scrolled. */
export function resolveBrowserAnnotationViewportRect(
  { rect, documentRect, isFixed }: BrowserAnnotationAnchor,
  capture: BrowserAnnotationCapture | undefined,
  scroll: BrowserAnnotationPoint,
): BrowserAnnotationRect {
  if (isFixed) return { ...rect };
  if (documentRect) return { ...documentRect, x: documentRect.x - scroll.x, y: documentRect.y - scroll.y };
  // Without a document rectangle, only the scrolling since the capture counts: captured at 100 and
  // now at 300, the target moves up by 200.
  return {
    ...rect,
    x: rect.x - (scroll.x - (capture?.scrollX ?? 0)),
    y: rect.y - (scroll.y - (capture?.scrollY ?? 0)),
  };
}

export function resolveBrowserAnnotationMarkerViewportPoint(
  anchor: BrowserAnnotationAnchor,
  capture: BrowserAnnotationCapture | undefined,
  scroll: BrowserAnnotationPoint,
): BrowserAnnotationPoint {
  const rect = resolveBrowserAnnotationViewportRect(anchor, capture, scroll);
  const marker = capture?.markerViewportPoint;
  // Keeps a placed marker at its distance from the target as captured, not at its old viewport
  // position.
  const offset = marker
    ? { x: marker.x - capture.targetRect.x, y: marker.y - capture.targetRect.y }
    : markerOffset(rect);
  return { x: rect.x + offset.x, y: rect.y + offset.y };
}

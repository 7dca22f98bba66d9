import {
  type BrowserAnnotationAnchor,
  BrowserAnnotationAnchorKind,
  type BrowserAnnotationCapture,
  type BrowserAnnotationElementAnchor,
  BrowserAnnotationLimit,
  type BrowserAnnotationPoint,
  type BrowserAnnotationRect,
  type BrowserAnnotationRegionAnchor,
  type BrowserAnnotationTextAnchor,
  markerOffset,
  resolveBrowserAnnotationViewportRect,
} from '@shared/cowork/browserAnnotations';
import { selectorFor } from './selectors';

const { MaxExcerptLength, MaxTitleLength, MaxUrlLength } = BrowserAnnotationLimit;

/** How much of a text is looked at for an excerpt of it. White space makes up the rest. */
const MOST_SCANNED = 20 * MaxExcerptLength;

export const pageScroll = (): BrowserAnnotationPoint => ({ x: scrollX, y: scrollY });

export function rectOf(element: Element): BrowserAnnotationRect {
  const { x, y, width, height } = element.getBoundingClientRect();
  return { x, y, width, height };
}

export const currentRect = (anchor: BrowserAnnotationAnchor, capture?: BrowserAnnotationCapture) =>
  resolveBrowserAnnotationViewportRect(anchor, capture, pageScroll());

export function elementAnchor(element: HTMLElement): BrowserAnnotationElementAnchor {
  const { color, fontFamily } = getComputedStyle(element);
  return {
    kind: BrowserAnnotationAnchorKind.Element,
    ...baseAnchor(rectOf(element), element),
    tagName: element.localName,
    color,
    fontFamily,
  };
}

export function regionAnchor(rect: BrowserAnnotationRect): BrowserAnnotationRegionAnchor {
  return { kind: BrowserAnnotationAnchorKind.Region, ...baseAnchor(rect) };
}

/** Returns undefined if no visible text is selected. */
export function selectedTextAnchor(root: Node): BrowserAnnotationTextAnchor | undefined {
  // The document's selection does not tell what is selected inside a shadow tree. Not in TypeScript's types.
  const { getSelection: ofTree } = root as { getSelection?: () => Selection | null };
  const selection = ofTree?.call(root) ?? getSelection();
  if (!selection?.rangeCount || selection.isCollapsed) return undefined;
  const selectedText = cleanText(selection.toString());
  const range = selection.getRangeAt(0);
  const selectionRects = [...range.getClientRects()]
    .filter(({ width, height }) => width > 0 && height > 0)
    .map(({ x, y, width, height }) => ({ x, y, width, height }));
  if (!selectedText || !selectionRects.length) return undefined;

  const container = range.commonAncestorContainer;
  const element = container instanceof Element ? container : container.parentElement;
  const base = baseAnchor(unite(selectionRects), element ?? undefined);
  return {
    kind: BrowserAnnotationAnchorKind.Text,
    ...base,
    selectedText,
    selectionRects,
    textLocator: {
      kind: 'dom-range',
      ...(base.selector && { selector: base.selector }),
      startOffset: range.startOffset,
      endOffset: range.endOffset,
      rangeText: selectedText,
    },
  };
}

function unite(rects: BrowserAnnotationRect[]): BrowserAnnotationRect {
  const x = Math.min(...rects.map(rect => rect.x));
  const y = Math.min(...rects.map(rect => rect.y));
  return {
    x,
    y,
    width: Math.max(...rects.map(rect => rect.x + rect.width)) - x,
    height: Math.max(...rects.map(rect => rect.y + rect.height)) - y,
  };
}

function baseAnchor(rect: BrowserAnnotationRect, element?: Element) {
  const scroll = pageScroll();
  return {
    pageUrl: location.href.slice(0, MaxUrlLength),
    pageTitle: document.title.slice(0, MaxTitleLength),
    framePath: [],
    rect,
    documentRect: { ...rect, x: rect.x + scroll.x, y: rect.y + scroll.y },
    ...(element && describeElement(element)),
  };
}

function describeElement(element: Element) {
  const selector = selectorFor(element);
  const role = element.getAttribute('role')?.slice(0, MaxExcerptLength);
  const name = cleanText(element.getAttribute('aria-label') || element.getAttribute('alt') || '');
  return {
    ...(selector && { selector, elementPath: selector }),
    ...(role && { role }),
    ...(name && { name }),
    immediateText: excerptOf(element),
    nearbyText: element.parentElement ? excerptOf(element.parentElement) : '',
    isFixed: getComputedStyle(element).position === 'fixed',
  };
}

/** Reads no more than it needs, because the element may hold the whole page. */
function excerptOf(element: Element): string {
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  let text = '';
  while (text.length < MOST_SCANNED && texts.nextNode()) text += texts.currentNode.nodeValue;
  return cleanText(text);
}

const cleanText = (text: string): string =>
  text.slice(0, MOST_SCANNED).replace(/\s+/g, ' ').trim().slice(0, MaxExcerptLength);

export function captureFor(targetRect: BrowserAnnotationRect): BrowserAnnotationCapture {
  const offset = markerOffset(targetRect);
  return {
    viewportWidth: innerWidth,
    viewportHeight: innerHeight,
    viewportScale: devicePixelRatio || 1,
    zoomPercent: 100,
    scrollX,
    scrollY,
    targetRect,
    markerViewportPoint: { x: targetRect.x + offset.x, y: targetRect.y + offset.y },
  };
}

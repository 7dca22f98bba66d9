import type { ValueOf } from '../../valueOf';
import type { BrowserAnnotationElementEdit } from './elementEdits';

export const BrowserAnnotationProtocolVersion = 1;

export const BrowserAnnotationAnchorKind = { Element: 'element', Region: 'region', Text: 'text' } as const;
export type BrowserAnnotationAnchorKind = ValueOf<typeof BrowserAnnotationAnchorKind>;

export const BrowserAnnotationScreenshotStatus = {
  Capturing: 'capturing',
  Ready: 'ready',
  Failed: 'failed',
} as const;
export type BrowserAnnotationScreenshotStatus = ValueOf<typeof BrowserAnnotationScreenshotStatus>;

/** Texts are measured in UTF-16 code units. */
export const BrowserAnnotationLimit = {
  MaxAnnotations: 20,
  MaxCommentLength: 2_000,
  /** For all comments that one prompt carries. */
  MaxTotalCommentLength: 12_000,
  MaxExcerptLength: 500,
  MaxSelectorLength: 1_024,
  MaxUrlLength: 4_096,
  MaxTitleLength: 512,
  CaptureTimeoutMs: 1_000,
  TargetLongestEdgePx: 1_024,
  /** For screenshots that show the whole page. */
  FallbackLongestEdgePx: 1_280,
  /** With this many annotations in a batch, its new screenshots are stored smaller. */
  CompactThreshold: 10,
  CompactLongestEdgePx: 768,
  CropPaddingPx: 32,
  CompactCropPaddingPx: 16,
} as const;

/** CSS pixels of the page's viewport. */
export interface BrowserAnnotationPoint {
  x: number;
  y: number;
}

export interface BrowserAnnotationRect extends BrowserAnnotationPoint {
  width: number;
  height: number;
}

/** What the user marked on one page. */
export interface BrowserAnnotationBatch {
  version: typeof BrowserAnnotationProtocolVersion;
  id: string;
  browserTabId: string;
  /** A reload makes a new document, so marks of the old one can be told apart. */
  documentId: string;
  navigationVersion: number;
  pageUrl: string;
  pageTitle: string;
  annotations: BrowserAnnotation[];
  createdAt: number;
  updatedAt: number;
}

export interface BrowserAnnotation {
  id: string;
  /** Its position among the markers, from 0. */
  order: number;
  comment: string;
  anchor: BrowserAnnotationAnchor;
  capture: BrowserAnnotationCapture;
  screenshot: BrowserAnnotationScreenshot;
  /** Absent if nothing was changed. */
  elementEdit?: BrowserAnnotationElementEdit;
  createdAt: number;
  updatedAt: number;
}

interface AnchorBase {
  pageUrl: string;
  pageTitle: string;
  /** Always empty: annotations are made in the page itself. */
  framePath: string[];
  rect: BrowserAnnotationRect;
  /** The same in coordinates of the document, which scrolling does not change. */
  documentRect?: BrowserAnnotationRect;
  selector?: string;
  elementPath?: string;
  role?: string;
  name?: string;
  immediateText?: string;
  nearbyText?: string;
  isFixed?: boolean;
}

export interface BrowserAnnotationElementAnchor extends AnchorBase {
  kind: typeof BrowserAnnotationAnchorKind.Element;
  tagName: string;
  color: string;
  fontFamily: string;
}

export interface BrowserAnnotationRegionAnchor extends AnchorBase {
  kind: typeof BrowserAnnotationAnchorKind.Region;
}

export interface BrowserAnnotationTextAnchor extends AnchorBase {
  kind: typeof BrowserAnnotationAnchorKind.Text;
  selectedText: string;
  selectionRects: BrowserAnnotationRect[];
  textLocator: BrowserAnnotationTextLocator;
}

export interface BrowserAnnotationTextLocator {
  kind: 'dom-range';
  selector?: string;
  startOffset: number;
  endOffset: number;
  rangeText: string;
}

export type BrowserAnnotationAnchor =
  BrowserAnnotationElementAnchor | BrowserAnnotationRegionAnchor | BrowserAnnotationTextAnchor;

/** How the page lay in its viewport when the target was last looked at. */
export interface BrowserAnnotationCapture {
  viewportWidth: number;
  viewportHeight: number;
  viewportScale: number;
  zoomPercent: number;
  scrollX: number;
  scrollY: number;
  targetRect: BrowserAnnotationRect;
  markerViewportPoint: BrowserAnnotationPoint;
}

export type BrowserAnnotationScreenshot =
  | { status: typeof BrowserAnnotationScreenshotStatus.Capturing; requestId: string; startedAt: number }
  | { status: typeof BrowserAnnotationScreenshotStatus.Ready; asset: BrowserAnnotationScreenshotAsset }
  | { status: typeof BrowserAnnotationScreenshotStatus.Failed; reason: string; failedAt: number };

export interface BrowserAnnotationScreenshotAsset {
  assetId: string;
  mimeType: 'image/png';
  width: number;
  height: number;
  byteSize: number;
  isCompact: boolean;
  annotationViewportRect?: BrowserAnnotationRect;
  /** Its origin is in CSS pixels, its size in pixels of the captured picture. */
  cropViewportRect?: BrowserAnnotationRect;
  cropPaddingPx?: number;
  markerViewportPoint: BrowserAnnotationPoint;
  capturedAt: number;
  /** Which of the prompt's images shows it, from 1. */
  transportImageIndex?: number;
}

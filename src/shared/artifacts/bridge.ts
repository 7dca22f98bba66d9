/*
 * Describes the bridge members for artifact previews, browser annotations, watched files and
 * embedded websites. Each entry only records a channel and its types; `BridgeOf` turns the tables
 * into callable functions. Requests answer with a promise, notices answer nothing, and events take
 * a callback and return a function that ends the listening.
 */
import { event, notice, request } from '../bridge/define';
import type { IpcResult } from '../bridge/result';
import type {
  BrowserAnnotationPoint,
  BrowserAnnotationRect,
  BrowserAnnotationScreenshotAsset,
} from '../cowork/browserAnnotations/records';

const ArtifactPreviewIpc = {
  CreateSession: 'artifact:createPreviewSession',
  CreateOfficeSession: 'artifact:createOfficePreviewSession',
  DestroySession: 'artifact:destroyPreviewSession',
  ClearBrowserCookies: 'artifact:browser:clearCookies',
  ClearBrowserCache: 'artifact:browser:clearCache',
} as const;

/** The draft key is the id of the session in whose browser tab the annotations were made. */
export interface BrowserAnnotationBatchIdentity {
  /**
   * Together with `batchId` this addresses a whole batch, which
   * `deleteBrowserAnnotationBatchAssets` removes in one call.
   */
  draftKey: string;
  batchId: string;
}

/**
 * Reading or deleting a single asset needs all four ids.
 */
export interface BrowserAnnotationAssetIdentity extends BrowserAnnotationBatchIdentity {
  annotationId: string;
  assetId: string;
}

/**
 * Saving takes no `assetId`, while reading and deleting require one.
 */
export interface BrowserAnnotationAssetSaveInput extends Omit<BrowserAnnotationAssetIdentity, 'assetId'> {
  /** The whole visible page. */
  imageDataUrl: string;
  viewportWidth: number;
  viewportHeight: number;
  /**
   * May be missing, whereas the marker's point is required, so a handler can't count on a
   * rectangle.
   */
  targetRect?: BrowserAnnotationRect;
  markerViewportPoint: BrowserAnnotationPoint;
  compact?: boolean;
}

/**
 * The `sessionId` is what `destroyPreviewSession` later takes. Both fields exist only on success,
 * so check `success` before reading them.
 */
type PreviewSession = IpcResult<{ sessionId: string; url: string }>;

/**
 * Requests marked `web: true` are also collected into `webMethods` under their path, such as
 * "artifact.createPreviewSession", so renaming such a member changes the name that browser pages
 * call. The others default to false and stay with the desktop window.
 */
export const artifact = {
  createPreviewSession: request<[path: string], PreviewSession>(ArtifactPreviewIpc.CreateSession, { web: true }),
  createOfficePreviewSession: request<[path: string], PreviewSession>(ArtifactPreviewIpc.CreateOfficeSession, {
    web: true,
  }),
  destroyPreviewSession: request<[sessionId: string], unknown>(ArtifactPreviewIpc.DestroySession, { web: true }),
  clearBrowserCookies: request<[]>(ArtifactPreviewIpc.ClearBrowserCookies),
  clearBrowserCache: request<[]>(ArtifactPreviewIpc.ClearBrowserCache),
  saveBrowserAnnotationAsset: request<
    [input: BrowserAnnotationAssetSaveInput],
    IpcResult<{ asset: BrowserAnnotationScreenshotAsset }>
  >('artifact:browserAnnotation:asset:save'),
  readBrowserAnnotationAsset: request<[identity: BrowserAnnotationAssetIdentity], IpcResult<{ dataUrl: string }>>(
    'artifact:browserAnnotation:asset:read',
  ),
  deleteBrowserAnnotationAsset: request<[identity: BrowserAnnotationAssetIdentity]>(
    'artifact:browserAnnotation:asset:delete',
  ),
  deleteBrowserAnnotationBatchAssets: request<[identity: BrowserAnnotationBatchIdentity]>(
    'artifact:browserAnnotation:asset:deleteBatch',
  ),
  watchFile: notice<[path: string]>('artifact:watchFile'),
  unwatchFile: notice<[path: string]>('artifact:unwatchFile'),
  onFileChanged: event<{ filePath: string }>('artifact:file:changed'),
};

/** What the window and the script in an embedded page tell each other. */
export interface WebViewMessage {
  /**
   * A name inside the message, not an IPC channel: messages to a page all travel over
   * 'webView:send'.
   */
  channel: string;
  /**
   * Unknown on purpose of type checking: the receiver must test its shape before use.
   */
  message: unknown;
}

/**
 * `type` decides which other fields exist; `code`, for example, can be read only after checking
 * for 'failed'.
 */
export type WebViewHappening =
  | { type: 'started' | 'stopped' | 'ready' }
  | { type: 'failed'; code: number }
  | { type: 'title'; title: string }
  | { type: 'navigated'; url: string; inPage: boolean }
  | { type: 'history'; canGoBack: boolean; canGoForward: boolean }
  | { type: 'message'; message: WebViewMessage };
/**
 * One channel carries the events of all frames, so a listener has to compare `frame` with its own.
 * The intersection applies to each variant, so checking `type` still narrows.
 */
export type WebViewEvent = { frame: string } & WebViewHappening;

/** Embedded websites. The first argument is the name of their frame. */
export const webView = {
  /** The frame is ready to load a page once this has succeeded. */
  attach: request<[frame: string]>('webView:attach'),
  detach: request<[frame: string]>('webView:detach'),
  load: request<[frame: string, url: string]>('webView:load'),
  reload: notice<[frame: string]>('webView:reload'),
  /** Goes back for negative steps. */
  go: notice<[frame: string, steps: number]>('webView:go'),
  stop: notice<[frame: string]>('webView:stop'),
  zoom: notice<[frame: string, factor: number]>('webView:zoom'),
  capture: request<[frame: string], IpcResult<{ dataUrl: string }>>('webView:capture'),
  send: notice<[frame: string, message: WebViewMessage]>('webView:send'),
  onEvent: event<WebViewEvent>('webView:event'),
};

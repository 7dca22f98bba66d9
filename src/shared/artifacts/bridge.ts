import { event, notice, request } from '../bridge/define';
import type { IpcResult } from '../bridge/result';

const ArtifactPreviewIpc = {
  CreateSession: 'artifact:createPreviewSession',
  CreateOfficeSession: 'artifact:createOfficePreviewSession',
  DestroySession: 'artifact:destroyPreviewSession',
  ClearBrowserCookies: 'artifact:browser:clearCookies',
  ClearBrowserCache: 'artifact:browser:clearCache',
} as const;

type Answer = IpcResult<Record<string, unknown>>;
type PreviewSession = IpcResult<{ sessionId: string; url: string }>;

export const artifact = {
  createPreviewSession: request<[path: string], PreviewSession>(ArtifactPreviewIpc.CreateSession, { web: true }),
  createOfficePreviewSession: request<[path: string], PreviewSession>(ArtifactPreviewIpc.CreateOfficeSession, {
    web: true,
  }),
  destroyPreviewSession: request<[sessionId: string], unknown>(ArtifactPreviewIpc.DestroySession, { web: true }),
  clearBrowserCookies: request<[], unknown>(ArtifactPreviewIpc.ClearBrowserCookies),
  clearBrowserCache: request<[], unknown>(ArtifactPreviewIpc.ClearBrowserCache),
  saveBrowserAnnotationAsset: request<[options: Record<string, unknown>], Answer>(
    'artifact:browserAnnotation:asset:save',
  ),
  readBrowserAnnotationAsset: request<[options: Record<string, unknown>], Answer>(
    'artifact:browserAnnotation:asset:read',
  ),
  deleteBrowserAnnotationAsset: request<[options: Record<string, unknown>], Answer>(
    'artifact:browserAnnotation:asset:delete',
  ),
  deleteBrowserAnnotationBatchAssets: request<[options: Record<string, unknown>], Answer>(
    'artifact:browserAnnotation:asset:deleteBatch',
  ),
  watchFile: notice<[path: string]>('artifact:watchFile'),
  unwatchFile: notice<[path: string]>('artifact:unwatchFile'),
  onFileChanged: event<{ filePath: string }>('artifact:file:changed'),
};

export type WebViewHappening =
  | { type: 'started' | 'stopped' | 'ready' }
  | { type: 'failed'; code: number }
  | { type: 'title'; title: string }
  | { type: 'navigated'; url: string; inPage: boolean }
  | { type: 'message'; message: unknown };
export type WebViewEvent = { frame: string } & WebViewHappening;

/** Embedded websites. The first argument is the name of their frame. */
export const webView = {
  attach: request<[frame: string, options?: { guestScript?: string; partition?: string }]>('webView:attach'),
  detach: request<[frame: string]>('webView:detach'),
  load: request<[frame: string, url: string]>('webView:load'),
  reload: notice<[frame: string]>('webView:reload'),
  stop: notice<[frame: string]>('webView:stop'),
  zoom: notice<[frame: string, factor: number]>('webView:zoom'),
  capture: request<[frame: string], IpcResult<{ dataUrl: string }>>('webView:capture'),
  send: notice<[frame: string, message: unknown]>('webView:send'),
  onEvent: event<WebViewEvent>('webView:event'),
};

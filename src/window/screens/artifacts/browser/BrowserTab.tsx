/*
 * Shows web pages and local files in a named iframe that the shell steers through the webView
 * bridge. The page's address and title live in the store by session: useWebView gets the address
 * from there, and events from the frame come back through onEvent into the same entry. Zoom,
 * screenshot and annotation states stay in the component. An AnnotationHost for the session and
 * frame does the marking, and the toolbar calls back into this component.
 */
import type { WebViewEvent } from '@shared/artifacts/bridge';
import { BrowserAnnotationGuestChannel, type BrowserAnnotationGuestMessage } from '@shared/cowork/browserAnnotations';
import { watchFile } from '@window/services/artifacts';
import { t } from '@window/services/i18n';
import { showErrorToast, showToast } from '@window/services/windowEvents';
import { artifactSlice, EMPTY_BROWSER_PAGE } from '@window/state/artifact';
import { store, useAppSelector } from '@window/state/store';
import { useEffect, useId, useRef, useState } from 'react';
import { reportArtifactPreviewAction } from '../analytics';
import type { SpecialTabProps } from '../specialTabs';
import { AnnotationHost } from './AnnotationHost';
import {
  BrowserPageUrl,
  findPreviewedFile,
  getBrowserAddressForUrl,
  normalizeBrowserPageTitle,
  normalizeBrowserUrl,
} from './address';
import { BrowserToolbar } from './BrowserToolbar';
import { openAddress, openHtmlFileInBrowser } from './open';
import { StartPage } from './StartPage';
import { useWebView } from './useWebView';

/** A saved file often changes several times in a row. */
const RELOAD_AFTER_CHANGE_MS = 120;
const STATUS_MS = 2_000;

export const BrowserScreenshotStatus = { Copied: 'copied', Error: 'error' } as const;
export type BrowserScreenshotStatus = (typeof BrowserScreenshotStatus)[keyof typeof BrowserScreenshotStatus];

const reportBrowserAction = (actionType: string, params?: Record<string, string>) =>
  reportArtifactPreviewAction({ actionType, source: 'artifact_panel', params });

/** A browser for what the agent has built. The user can also mark there what should change. */
export function BrowserTab({ sessionId }: SpecialTabProps) {
  const { webView, clipboard } = window.desktopBridge;
  // The name ties each bridge call to this iframe, and useId keeps it apart from other tabs.
  const frame = `browser-${useId()}`;
  const page = useAppSelector(({ artifact }) => artifact.browserBySession[sessionId]) ?? EMPTY_BROWSER_PAGE;
  // Lets callbacks that outlive a render, such as those given to the AnnotationHost, read the page
  // of the latest render.
  const latestPage = useRef(page);
  latestPage.current = page;
  const [zoomFactor, setZoomFactor] = useState(1);
  const [isAnnotating, setIsAnnotating] = useState(false);
  const [isCapturing, setIsCapturing] = useState(false);
  const [screenshotStatus, setScreenshotStatus] = useState<BrowserScreenshotStatus>();
  const annotations = useRef<AnnotationHost>(undefined);

  const change = (part: Partial<typeof page>) =>
    store.dispatch(artifactSlice.actions.changeBrowserPage({ sessionId, page: part }));
  const onEvent = (event: WebViewEvent) => {
    if (event.type === 'navigated') {
      // A move within the document keeps the marking going; a new document ends it, even when it
      // is the blank page that the next line leaves out of the store.
      if (!event.inPage) annotations.current?.leave();
      if (!event.url || event.url === BrowserPageUrl.Blank) return;
      change({ url: event.url, address: getBrowserAddressForUrl(event.url, latestPage.current.files) });
    } else if (event.type === 'title') {
      const { url, address } = latestPage.current;
      change({ title: normalizeBrowserPageTitle(event.title, url, address) });
    } else if (event.type === 'message' && event.message.channel === BrowserAnnotationGuestChannel.Event) {
      annotations.current?.hear(event.message.message as BrowserAnnotationGuestMessage);
    }
  };
  const view = useWebView(frame, page.url, onEvent);

  // The callbacks read through the ref, so a new address does not build a new host; that would
  // lose the batch it holds.
  useEffect(() => {
    const host = new AnnotationHost({
      frame,
      draftKey: sessionId,
      url: () => latestPage.current.url,
      title: () => latestPage.current.title,
      onModeChange: setIsAnnotating,
    });
    annotations.current = host;
    return () => host.release();
  }, [frame, sessionId]);

  const filePath = findPreviewedFile(page.url, page.files)?.filePath;
  useEffect(() => {
    if (!filePath) return;
    // Each change starts the wait again: saves at 0, 50 and 100 ms lead to a single reload at
    // about 220 ms.
    let timer: ReturnType<typeof setTimeout> | undefined;
    const unwatch = watchFile(filePath, () => {
      clearTimeout(timer);
      timer = setTimeout(() => window.desktopBridge.webView.reload(frame), RELOAD_AFTER_CHANGE_MS);
    });
    return () => {
      clearTimeout(timer);
      unwatch();
    };
  }, [frame, filePath]);

  const open = (typed: string) => {
    // Text that cannot be normalized goes on as typed; if it is blank, nothing is opened.
    const url = normalizeBrowserUrl(typed) ?? (typed.trim() && typed);
    if (!url) return;
    const isFile = /^file:/i.test(url) || /^(?:\/|[a-z]:[\\/])/i.test(typed.trim());
    if (isFile) void openHtmlFileInBrowser(sessionId, toFilePath(typed.trim()));
    else if (url === page.url) webView.reload(frame);
    else openAddress(sessionId, url);
  };

  const reloadOrStop = () => {
    reportBrowserAction(view.isLoading ? 'browser_stop' : 'browser_reload');
    if (view.isLoading) webView.stop(frame);
    else webView.reload(frame);
  };

  const zoom = (factor: number) => {
    setZoomFactor(factor);
    webView.zoom(frame, factor);
  };

  const takeScreenshot = async () => {
    if (isCapturing) return;
    setIsCapturing(true);
    try {
      const picture = await webView.capture(frame);
      // A refused capture and a failed write are thrown to reach the one catch that logs, reports
      // and shows the failure.
      if (!picture.success) throw new Error(picture.error);
      const answer = await clipboard.writeImageFromDataUrl(picture.dataUrl);
      if (!answer.success) throw new Error(answer.error || 'Failed to write browser screenshot to clipboard');
      setScreenshotStatus(BrowserScreenshotStatus.Copied);
      reportBrowserAction('browser_screenshot', { result: 'success' });
      showToast(t('artifactBrowserScreenshotCopied'));
    } catch (error) {
      console.warn('[Browser] the screenshot failed:', error);
      setScreenshotStatus(BrowserScreenshotStatus.Error);
      reportBrowserAction('browser_screenshot', { result: 'failed' });
      showErrorToast(t('artifactBrowserScreenshotFailed'));
    } finally {
      setIsCapturing(false);
      // The status is cleared after two seconds, so the toolbar's check mark gives way to the
      // camera again.
      setTimeout(() => setScreenshotStatus(undefined), STATUS_MS);
    }
  };

  return (
    <div className="flex h-full flex-col">
      <BrowserToolbar
        page={page}
        view={view}
        zoomFactor={zoomFactor}
        isAnnotating={isAnnotating}
        isCapturing={isCapturing}
        screenshotStatus={screenshotStatus}
        onOpen={open}
        onGo={steps => webView.go(frame, steps)}
        onReloadOrStop={reloadOrStop}
        onZoom={zoom}
        onAnnotate={() => {
          // Read before toggle, so it names what this click is about to do.
          reportBrowserAction(isAnnotating ? 'browser_annotate_cancel' : 'browser_annotate_start');
          annotations.current?.toggle();
        }}
        onScreenshot={takeScreenshot}
      />
      <div className="relative min-h-0 flex-1 bg-white">
        {/* Its address is only changed through the shell, which prepares each page. */}
        <iframe
          name={frame}
          title={page.title || page.address || t('artifactBrowser')}
          className="size-full border-0"
        />
        {!page.url && <StartPage sessionId={sessionId} onOpen={open} />}
      </div>
    </div>
  );
}

function toFilePath(typed: string): string {
  if (!/^file:/i.test(typed)) return typed;
  try {
    return decodeURIComponent(new URL(typed).pathname).replace(/^\/(?=[a-z]:)/i, '');
  } catch {
    return typed.replace(/^file:\/\//i, '');
  }
}

/*
 * Opens local services and html files in the browser tab, or outside the app when the window
 * itself runs in a browser. A file needs a preview session first; its address goes into the store
 * as the page, and the session is remembered with the page's files so that it can be reused and
 * later destroyed. Because creating one takes time, requests holds a mark for each session that
 * tells an outdated answer from the current one.
 */
import type { Artifact } from '@window/services/artifacts';
import { isInBrowser } from '@window/services/capabilities';
import { t } from '@window/services/i18n';
import { showErrorToast } from '@window/services/windowEvents';
import { ArtifactSpecialTab, artifactSlice, EMPTY_BROWSER_PAGE } from '@window/state/artifact';
import { store } from '@window/state/store';
import { reportArtifactPreviewAction } from '../analytics';

const { activateArtifactBrowserTab, changeBrowserPage, clearBrowserPage } = artifactSlice.actions;

const openTarget = 'crubel_browser';
const source = 'artifact_panel';

/** The latest file that each session wanted to see. */
const requests = new Map<string, symbol>();

/**
 * Nobody waits for this, and a failure is dropped, so callers can go on clearing up.
 */
const destroyPreview = (previewSessionId: string) =>
  void window.desktopBridge.artifact.destroyPreviewSession(previewSessionId).catch(() => undefined);

const pageOf = (sessionId: string) => store.getState().artifact.browserBySession[sessionId] ?? EMPTY_BROWSER_PAGE;

export function openAddress(sessionId: string, url: string): void {
  store.dispatch(changeBrowserPage({ sessionId, page: { url, address: url, title: '' } }));
}

/** Shows a web service of this machine in the browser tab, or in a tab of the user's own browser. */
export function openLocalServiceInBrowser(artifact: Artifact): void {
  const { sessionId, url, content } = artifact;
  reportArtifactPreviewAction({ actionType: 'open_local_service', source, artifact, params: { openTarget } });
  if (isInBrowser()) {
    void window.desktopBridge.shell.openExternal(url || content);
    return;
  }
  // Without its mark, a preview still being created is outdated on arrival and cannot replace the
  // service with its file.
  requests.delete(sessionId);
  store.dispatch(activateArtifactBrowserTab({ sessionId }));
  openAddress(sessionId, url || content);
}

/** Shows a web page of the disk in the browser tab, with all that lies beside it. */
export async function openHtmlFileInBrowser(sessionId: string, filePath: string): Promise<void> {
  reportArtifactPreviewAction({ actionType: 'open_crubel_browser', source, params: { openTarget } });
  if (isInBrowser()) {
    const answer = await window.desktopBridge.artifact.createPreviewSession(filePath);
    if (answer.success) void window.desktopBridge.shell.openExternal(answer.url);
    else showErrorToast(answer.error || t('artifactSourceLoadFailed'));
    return;
  }
  store.dispatch(activateArtifactBrowserTab({ sessionId }));
  // The new mark is set before the lookup of known files, so that even reusing a preview outdates
  // an earlier creation that is still running.
  const request = Symbol();
  requests.set(sessionId, request);
  const { url: shownUrl, files } = pageOf(sessionId);
  const known = files.find(file => file.filePath === filePath);
  if (known) {
    const page = { url: known.previewUrl, address: filePath, title: '' };
    // An unchanged page is not dispatched again. If the page has moved on to another url, this
    // leads it back to the file.
    if (shownUrl !== known.previewUrl) store.dispatch(changeBrowserPage({ sessionId, page }));
    return;
  }
  const report = (result: 'success' | 'failed') =>
    reportArtifactPreviewAction({ actionType: 'browser_preview_session_create', source, params: { result } });
  const answer = await window.desktopBridge.artifact.createPreviewSession(filePath);
  // If file A and then file B are opened, A's answer finds B's mark here. Nothing in the store
  // refers to A's preview session yet, so it has to be destroyed now or it would never be.
  if (requests.get(sessionId) !== request) {
    if (answer.success) destroyPreview(answer.sessionId);
    return;
  }
  if (!answer.success) {
    showErrorToast(answer.error || t('artifactSourceLoadFailed'));
    report('failed');
    return;
  }
  const { url, sessionId: previewSessionId } = answer;
  const file = { filePath, previewSessionId, previewUrl: url };
  // The files are read again after the wait, as the list taken before it may be out of date by
  // now.
  const page = { url, address: filePath, title: '', files: [...pageOf(sessionId).files, file] };
  store.dispatch(changeBrowserPage({ sessionId, page }));
  report('success');
}

/** Called when the browser tab of the current session is closed. */
export function clearBrowser(): void {
  const { artifact, cowork } = store.getState();
  for (const [sessionId, { files }] of Object.entries(artifact.browserBySession)) {
    const isOpen = artifact.specialTabsBySession[sessionId]?.includes(ArtifactSpecialTab.Browser);
    // The current session is cleared whether or not its tab still counts as open. Other sessions
    // are cleared too unless their browser tab is open, which keeps their pages and previews.
    if (isOpen && sessionId !== cowork.currentSession?.id) continue;
    requests.delete(sessionId);
    for (const { previewSessionId } of files) destroyPreview(previewSessionId);
    store.dispatch(clearBrowserPage(sessionId));
  }
}

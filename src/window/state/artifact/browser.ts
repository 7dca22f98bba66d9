import type { ArtifactState } from './state';

/** What the browser tab of a session shows. */
export interface BrowserPage {
  /** Empty until something was opened. */
  url: string;
  /** What the address field says, which may be a file's path. */
  address: string;
  title: string;
  /** The file that is served to the browser, while one is. */
  file?: PreviewedHtmlFile;
}

export interface PreviewedHtmlFile {
  filePath: string;
  previewSessionId: string;
  previewUrl: string;
}

export const EMPTY_BROWSER_PAGE: BrowserPage = { url: '', address: '', title: '' };

type Change = { payload: { sessionId: string; page: Partial<BrowserPage> } };

export const browserActions = {
  changeBrowserPage(state: ArtifactState, { payload: { sessionId, page } }: Change) {
    state.browserBySession[sessionId] = { ...(state.browserBySession[sessionId] ?? EMPTY_BROWSER_PAGE), ...page };
  },

  clearBrowserPage(state: ArtifactState, { payload: sessionId }: { payload: string }) {
    delete state.browserBySession[sessionId];
  },
};

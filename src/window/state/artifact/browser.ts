import type { ArtifactState } from './state';

/** What the browser tab of a session shows. */
export interface BrowserPage {
  /** Empty until something was opened. */
  url: string;
  /** What the address field says, which may be a file's path. */
  address: string;
  title: string;
  /** The files that were opened. They are served until the tab is closed, since its history leads back to them. */
  files: readonly PreviewedHtmlFile[];
}

export interface PreviewedHtmlFile {
  filePath: string;
  previewSessionId: string;
  previewUrl: string;
}

export const EMPTY_BROWSER_PAGE: BrowserPage = { url: '', address: '', title: '', files: [] };

type Change = { payload: { sessionId: string; page: Partial<BrowserPage> } };

export const browserActions = {
  changeBrowserPage(state: ArtifactState, { payload: { sessionId, page } }: Change) {
    state.browserBySession[sessionId] = { ...(state.browserBySession[sessionId] ?? EMPTY_BROWSER_PAGE), ...page };
  },

  clearBrowserPage(state: ArtifactState, { payload: sessionId }: { payload: string }) {
    delete state.browserBySession[sessionId];
  },
};

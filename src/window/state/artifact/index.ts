/*
 * Defines the slice that keeps the artifacts of each session along with the tabs, selection,
 * browser page and width of the panel that shows them. Most reducers find their session by the id
 * in the payload and leave the work on tabs to shared helpers. A preview tab covers the special
 * tabs: while a session has an active preview tab id, its active special tab is only remembered.
 * Reducers that remove preview tabs must call keepTabActive afterwards, or the active id could
 * name a tab that is gone.
 */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { Artifact, LocalServiceArtifactInfo } from '@window/services/artifacts/artifact';
import { dedupeArtifactsWithinMessages } from '@window/services/artifacts/display';
import { ArtifactTypeValue } from '@window/services/artifacts/fileKinds';
import { addArtifactToSession } from './addArtifact';
import { browserActions } from './browser';
import {
  type ArtifactContentView,
  ArtifactSpecialTab,
  type ArtifactState,
  initialArtifactState,
  MAX_PANEL_WIDTH,
  MIN_PANEL_WIDTH,
} from './state';
import {
  activatePreviewTab,
  findTab,
  getShownSpecialTab,
  keepTabActive,
  openPreviewTab,
  SPECIAL_TABS_BEHIND,
  tabsOf,
} from './tabs';

type OfSession<Fields = {}> = PayloadAction<{ sessionId: string } & Fields>;
/**
 * The payload may be left out altogether, in which case the panel state without a session is
 * meant.
 */
type MaybeOfSession = PayloadAction<{ sessionId?: string } | undefined>;

/** What the agent made, and how the panel beside the conversation shows it. */
export const artifactSlice = createSlice({
  name: 'artifact',
  initialState: initialArtifactState,
  reducers: {
    ...browserActions,
    setSessionArtifacts(state, { payload }: OfSession<{ artifacts: Artifact[] }>) {
      const { sessionId } = payload;
      const artifacts = dedupeArtifactsWithinMessages(payload.artifacts);
      // Taken from the deduplicated list, so the tab of a dropped duplicate goes too.
      const ids = new Set(artifacts.map(({ id }) => id));
      state.artifactsBySession[sessionId] = artifacts;
      state.previewTabsBySession[sessionId] = tabsOf(state, sessionId).filter(tab => ids.has(tab.artifactId));
      // The tabs must be filtered first, since this looks for the active tab among those that
      // remain. If it is gone, the first one becomes active, or none if the list is empty.
      keepTabActive(state, sessionId, 0);
    },

    addArtifact(state, { payload }: OfSession<{ artifact: Artifact; defaultProjectDirectory?: string }>) {
      const { sessionId, artifact, defaultProjectDirectory } = payload;
      addArtifactToSession(state, sessionId, artifact, { defaultProjectDirectory });
    },

    updateLocalServiceProjectMetadata(
      state,
      {
        payload,
      }: OfSession<{ artifactId: string } & Pick<LocalServiceArtifactInfo, 'projectDirectory' | 'projectCandidates'>>,
    ) {
      const { sessionId, artifactId, projectDirectory, projectCandidates } = payload;
      const artifact = state.artifactsBySession[sessionId]?.find(({ id }) => id === artifactId);
      // Also returns when the session or the artifact isn't found.
      if (artifact?.type !== ArtifactTypeValue.LocalService || !artifact.localService) return;
      // Both fields are overwritten, so leaving one out of the payload sets it to undefined.
      Object.assign(artifact.localService, { projectDirectory, projectCandidates });
    },

    selectArtifact(state, { payload: artifactId }: PayloadAction<string | null>) {
      if (!artifactId) {
        state.selectedArtifactId = null;
        // The selection is shared by all sessions, so clearing it deactivates the preview tab in
        // each of them. The tabs themselves stay open.
        for (const id of Object.keys(state.activePreviewTabIdBySession)) state.activePreviewTabIdBySession[id] = null;
        return;
      }
      // The payload has no session, so it is looked up by the artifact. An id that isn't listed
      // changes nothing.
      const sessionId = findArtifactSessionId(state, artifactId);
      if (sessionId) openPreviewTab(state, sessionId, artifactId);
    },

    openArtifactPreviewTab(state, { payload }: OfSession<{ artifactId: string }>) {
      openPreviewTab(state, payload.sessionId, payload.artifactId);
    },

    activateArtifactPreviewTab(state, { payload }: OfSession<{ tabId: string }>) {
      activatePreviewTab(state, payload.sessionId, payload.tabId);
    },

    activateArtifactFileListTab: showSpecialTab(ArtifactSpecialTab.FileList),
    activateArtifactBrowserTab: showSpecialTab(ArtifactSpecialTab.Browser),
    activateArtifactSubagentTab: showSpecialTab(ArtifactSpecialTab.Subagents),

    /** What was behind a closed tab comes to the front. After the last one the panel closes. */
    closeArtifactSpecialTab(state, { payload }: OfSession<{ tab: ArtifactSpecialTab }>) {
      const { sessionId, tab } = payload;
      // Must be read before the active special tab is changed below.
      const isShown = tab === getShownSpecialTab(state, sessionId);
      const open = (state.specialTabsBySession[sessionId] ?? []).filter(other => other !== tab);
      state.specialTabsBySession[sessionId] = open;
      // A tab closed in the background changes nothing of what is shown.
      if (!isShown) return;
      const preview = tabsOf(state, sessionId)[0];
      // After the browser is closed with only subagents open, the file list is tried first, isn't
      // open, and subagents is taken.
      const next = SPECIAL_TABS_BEHIND[tab].find(other => open.includes(other));
      state.activeSpecialTabBySession[sessionId] = next ?? ArtifactSpecialTab.FileList;
      // A preview tab goes before any special tab. The one found above is still remembered as
      // active behind it.
      if (preview) activatePreviewTab(state, sessionId, preview.id);
      else if (!next) setPanelOpen(state, sessionId, false);
    },

    closeArtifactPreviewTab(state, { payload }: OfSession<{ tabId: string }>) {
      const { sessionId, tabId } = payload;
      const tabs = tabsOf(state, sessionId);
      const position = tabs.findIndex(tab => tab.id === tabId);
      // Without this check, splice would get -1 and remove the last tab.
      if (position < 0) return;
      // A found position means that tabs is the stored list and not the empty fallback, so the
      // splice changes the state.
      tabs.splice(position, 1);
      // The tab after the closed one now has its position and becomes active. If there is none,
      // the last tab does.
      keepTabActive(state, sessionId, position);
    },

    setPreviewTabContentView(state, { payload }: OfSession<{ tabId: string; contentView: ArtifactContentView }>) {
      const tab = findTab(state, payload.sessionId, payload.tabId);
      if (tab) tab.contentView = payload.contentView;
    },

    togglePanel(state, { payload }: MaybeOfSession) {
      const sessionId = payload?.sessionId;
      // A session whose panel was never opened has no entry, which counts as closed, so the first
      // toggle opens it.
      const isOpen = sessionId ? state.panelOpenBySession[sessionId] : state.isPanelOpen;
      setPanelOpen(state, sessionId, !isOpen);
    },

    closePanel(state, { payload }: MaybeOfSession) {
      setPanelOpen(state, payload?.sessionId, false);
    },

    setActiveTab(state, { payload: contentView }: PayloadAction<ArtifactContentView>) {
      // The action names no tab, so the way leads from the selected artifact to its session and on
      // to the active tab there. If a step finds nothing, nothing changes.
      const sessionId = state.selectedArtifactId && findArtifactSessionId(state, state.selectedArtifactId);
      const tabId = sessionId && state.activePreviewTabIdBySession[sessionId];
      const tab = sessionId && tabId && findTab(state, sessionId, tabId);
      if (tab) tab.contentView = contentView;
    },

    setPanelWidth(state, { payload: width }: PayloadAction<number>) {
      // With bounds of 320 and 1200, a width of 1 becomes 320 and 99999 becomes 1200.
      state.panelWidth = Math.min(MAX_PANEL_WIDTH, Math.max(MIN_PANEL_WIDTH, width));
    },

    clearSessionArtifacts(state, { payload: sessionId }: PayloadAction<string>) {
      // Each map keyed by session loses its entry, so a map added to the state needs a line here
      // too. The panel width and isPanelOpen belong to no session and stay.
      delete state.artifactsBySession[sessionId];
      delete state.previewTabsBySession[sessionId];
      delete state.activePreviewTabIdBySession[sessionId];
      delete state.specialTabsBySession[sessionId];
      delete state.activeSpecialTabBySession[sessionId];
      delete state.browserBySession[sessionId];
      delete state.panelOpenBySession[sessionId];
      state.selectedArtifactId = null;
    },
  },
});

/**
 * Builds the reducer for one special tab. Showing a tab that is already open keeps its place in
 * the list.
 */
function showSpecialTab(tab: ArtifactSpecialTab) {
  return (state: ArtifactState, { payload: { sessionId } }: OfSession): void => {
    const open = state.specialTabsBySession[sessionId] ?? [];
    if (!open.includes(tab)) state.specialTabsBySession[sessionId] = [...open, tab];
    state.activeSpecialTabBySession[sessionId] = tab;
    // A special tab is visible only while no preview tab is active. Passing null doesn't open the
    // panel, so that follows separately.
    activatePreviewTab(state, sessionId, null);
    setPanelOpen(state, sessionId, true);
  };
}

function setPanelOpen(state: ArtifactState, sessionId: string | undefined, isOpen: boolean): void {
  if (sessionId) state.panelOpenBySession[sessionId] = isOpen;
  else state.isPanelOpen = isOpen;
}

/**
 * Searches the lists session by session and returns the first that has the id, or undefined.
 */
function findArtifactSessionId({ artifactsBySession }: ArtifactState, artifactId: string): string | undefined {
  return Object.keys(artifactsBySession).find(id =>
    artifactsBySession[id]!.some(artifact => artifact.id === artifactId),
  );
}

export { type BrowserPage, EMPTY_BROWSER_PAGE, type PreviewedHtmlFile } from './browser';
export {
  ArtifactContentView,
  type ArtifactPreviewTab,
  ArtifactSpecialTab,
  type ArtifactState,
  MIN_PANEL_WIDTH,
} from './state';
export { getShownSpecialTab } from './tabs';

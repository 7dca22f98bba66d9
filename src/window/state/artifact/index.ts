import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { Artifact, LocalServiceArtifactInfo } from '@window/services/artifacts/artifact';
import { dedupeArtifactsWithinMessages } from '@window/services/artifacts/display';
import { ArtifactTypeValue } from '@window/services/artifacts/fileKinds';
import { addArtifactToSession } from './addArtifact';
import {
  type ArtifactContentView,
  type ArtifactState,
  initialArtifactState,
  MAX_PANEL_WIDTH,
  MIN_PANEL_WIDTH,
} from './state';
import { activatePreviewTab, findTab, keepTabActive, openPreviewTab, tabsOf } from './tabs';

type OfSession<Fields = {}> = PayloadAction<{ sessionId: string } & Fields>;
type MaybeOfSession = PayloadAction<{ sessionId?: string } | undefined>;

/** What the agent made, and how the panel beside the conversation shows it. */
export const artifactSlice = createSlice({
  name: 'artifact',
  initialState: initialArtifactState,
  reducers: {
    setSessionArtifacts(state, { payload }: OfSession<{ artifacts: Artifact[] }>) {
      const { sessionId } = payload;
      const artifacts = dedupeArtifactsWithinMessages(payload.artifacts);
      const ids = new Set(artifacts.map(({ id }) => id));
      state.artifactsBySession[sessionId] = artifacts;
      state.previewTabsBySession[sessionId] = tabsOf(state, sessionId).filter(tab => ids.has(tab.artifactId));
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
      if (artifact?.type !== ArtifactTypeValue.LocalService || !artifact.localService) return;
      Object.assign(artifact.localService, { projectDirectory, projectCandidates });
    },

    selectArtifact(state, { payload: artifactId }: PayloadAction<string | null>) {
      if (!artifactId) {
        state.selectedArtifactId = null;
        for (const id of Object.keys(state.activePreviewTabIdBySession)) state.activePreviewTabIdBySession[id] = null;
        return;
      }
      const sessionId = findArtifactSessionId(state, artifactId);
      if (sessionId) openPreviewTab(state, sessionId, artifactId);
    },

    openArtifactPreviewTab(state, { payload }: OfSession<{ artifactId: string }>) {
      openPreviewTab(state, payload.sessionId, payload.artifactId);
    },

    activateArtifactPreviewTab(state, { payload }: OfSession<{ tabId: string }>) {
      activatePreviewTab(state, payload.sessionId, payload.tabId);
    },

    activateArtifactFileListTab: showSpecialTab,
    activateArtifactBrowserTab: showSpecialTab,
    activateArtifactSubagentTab: showSpecialTab,

    closeArtifactPreviewTab(state, { payload }: OfSession<{ tabId: string }>) {
      const { sessionId, tabId } = payload;
      const tabs = tabsOf(state, sessionId);
      const position = tabs.findIndex(tab => tab.id === tabId);
      if (position < 0) return;
      tabs.splice(position, 1);
      keepTabActive(state, sessionId, position);
    },

    setPreviewTabContentView(state, { payload }: OfSession<{ tabId: string; contentView: ArtifactContentView }>) {
      const tab = findTab(state, payload.sessionId, payload.tabId);
      if (tab) tab.contentView = payload.contentView;
    },

    togglePanel(state, { payload }: MaybeOfSession) {
      const sessionId = payload?.sessionId;
      const isOpen = sessionId ? state.panelOpenBySession[sessionId] : state.isPanelOpen;
      setPanelOpen(state, sessionId, !isOpen);
    },

    closePanel(state, { payload }: MaybeOfSession) {
      setPanelOpen(state, payload?.sessionId, false);
    },

    setActiveTab(state, { payload: contentView }: PayloadAction<ArtifactContentView>) {
      const sessionId = state.selectedArtifactId && findArtifactSessionId(state, state.selectedArtifactId);
      const tabId = sessionId && state.activePreviewTabIdBySession[sessionId];
      const tab = sessionId && tabId && findTab(state, sessionId, tabId);
      if (tab) tab.contentView = contentView;
    },

    setPanelWidth(state, { payload: width }: PayloadAction<number>) {
      state.panelWidth = Math.min(MAX_PANEL_WIDTH, Math.max(MIN_PANEL_WIDTH, width));
    },

    clearSessionArtifacts(state, { payload: sessionId }: PayloadAction<string>) {
      delete state.artifactsBySession[sessionId];
      delete state.previewTabsBySession[sessionId];
      delete state.activePreviewTabIdBySession[sessionId];
      delete state.panelOpenBySession[sessionId];
      state.selectedArtifactId = null;
    },
  },
});

/** The files, the browser or the helpers; which of them, the session's screen knows. */
function showSpecialTab(state: ArtifactState, { payload }: OfSession): void {
  activatePreviewTab(state, payload.sessionId, null);
  setPanelOpen(state, payload.sessionId, true);
}

function setPanelOpen(state: ArtifactState, sessionId: string | undefined, isOpen: boolean): void {
  if (sessionId) state.panelOpenBySession[sessionId] = isOpen;
  else state.isPanelOpen = isOpen;
}

function findArtifactSessionId({ artifactsBySession }: ArtifactState, artifactId: string): string | undefined {
  return Object.keys(artifactsBySession).find(id =>
    artifactsBySession[id]!.some(artifact => artifact.id === artifactId),
  );
}

export { ArtifactContentView, type ArtifactPreviewTab, type ArtifactState } from './state';

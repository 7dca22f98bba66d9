import { original } from '@reduxjs/toolkit';
import { resolveArtifactIdForDisplay } from '@window/services/artifacts/display';
import { isSameArtifact } from '@window/services/artifacts/identity';
import { ArtifactContentView, type ArtifactPreviewTab, ArtifactSpecialTab, type ArtifactState } from './state';

/** One tab per artifact. */
export const getPreviewTabId = (artifactId: string) => `preview-${artifactId}`;

export const tabsOf = (state: ArtifactState, sessionId: string): ArtifactPreviewTab[] =>
  state.previewTabsBySession[sessionId] ?? [];

export const findTab = (state: ArtifactState, sessionId: string, tabId: string) =>
  tabsOf(state, sessionId).find(tab => tab.id === tabId);

const { FileList, Browser, Subagents } = ArtifactSpecialTab;

/** Which tabs take the place of a closed one, if they are open. */
export const SPECIAL_TABS_BEHIND: Record<ArtifactSpecialTab, readonly ArtifactSpecialTab[]> = {
  [FileList]: [Browser, Subagents],
  [Browser]: [FileList, Subagents],
  [Subagents]: [Browser, FileList],
};

/** Undefined while a result is shown. */
export const getShownSpecialTab = (state: ArtifactState, sessionId: string): ArtifactSpecialTab | undefined =>
  state.activePreviewTabIdBySession[sessionId] ? undefined : (state.activeSpecialTabBySession[sessionId] ?? FileList);

/** Null deselects the artifact without closing the panel. */
export function activatePreviewTab(state: ArtifactState, sessionId: string, tabId: string | null): void {
  state.activePreviewTabIdBySession[sessionId] = tabId;
  state.selectedArtifactId = (tabId && findTab(state, sessionId, tabId)?.artifactId) || null;
  if (!tabId) return;
  state.isPanelOpen = true;
  state.panelOpenBySession[sessionId] = true;
}

export function openPreviewTab(state: ArtifactState, sessionId: string, requestedId: string): void {
  // The plain list is gone through many times as fast as the draft of it.
  const listed = state.artifactsBySession[sessionId];
  const artifacts = (listed && original(listed)) ?? [];
  const artifactId = resolveArtifactIdForDisplay(artifacts, requestedId);
  const id = getPreviewTabId(artifactId);
  // A file that a later answer names again is still the same file.
  const shown = artifacts.find(artifact => artifact.id === artifactId);
  const sameFile = tabsOf(state, sessionId).find(tab => {
    const artifact = artifacts.find(({ id }) => id === tab.artifactId);
    return shown && artifact && isSameArtifact(artifact, shown);
  });
  if (sameFile) replacePreviewTabArtifactId(state, sessionId, sameFile.artifactId, artifactId);
  if (!findTab(state, sessionId, id)) {
    const tab = { id, artifactId, contentView: ArtifactContentView.Preview, openedAt: Date.now() };
    state.previewTabsBySession[sessionId] = [...tabsOf(state, sessionId), tab];
  }
  activatePreviewTab(state, sessionId, id);
}

/** Moves the tab to the new record when a better one replaces its artifact. */
export function replacePreviewTabArtifactId(
  state: ArtifactState,
  sessionId: string,
  oldId: string,
  newId: string,
): void {
  if (oldId === newId) return;
  const newTabId = getPreviewTabId(newId);
  for (const tab of tabsOf(state, sessionId)) {
    if (tab.artifactId === oldId) Object.assign(tab, { id: newTabId, artifactId: newId });
  }
  if (state.activePreviewTabIdBySession[sessionId] === getPreviewTabId(oldId)) {
    state.activePreviewTabIdBySession[sessionId] = newTabId;
  }
  if (state.selectedArtifactId === oldId) state.selectedArtifactId = newId;
}

/** Call this after removing tabs. If the active one was removed, the tab at the given position becomes active. */
export function keepTabActive(state: ArtifactState, sessionId: string, successor: number): void {
  const activeId = state.activePreviewTabIdBySession[sessionId];
  if (!activeId || findTab(state, sessionId, activeId)) return;
  const tabs = tabsOf(state, sessionId);
  const next = tabs[Math.min(successor, tabs.length - 1)];
  activatePreviewTab(state, sessionId, next?.id ?? null);
}

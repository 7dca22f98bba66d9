import { resolveArtifactIdForDisplay } from '@window/services/artifacts/display';
import { ArtifactContentView, type ArtifactPreviewTab, type ArtifactState } from './state';

/** One tab per artifact. */
export const getPreviewTabId = (artifactId: string) => `preview-${artifactId}`;

export const tabsOf = (state: ArtifactState, sessionId: string): ArtifactPreviewTab[] =>
  state.previewTabsBySession[sessionId] ?? [];

export const findTab = (state: ArtifactState, sessionId: string, tabId: string) =>
  tabsOf(state, sessionId).find(tab => tab.id === tabId);

/** Null leaves the panel as it is: something else takes the place, or nothing. */
export function activatePreviewTab(state: ArtifactState, sessionId: string, tabId: string | null): void {
  state.activePreviewTabIdBySession[sessionId] = tabId;
  state.selectedArtifactId = (tabId && findTab(state, sessionId, tabId)?.artifactId) || null;
  if (!tabId) return;
  state.isPanelOpen = true;
  state.panelOpenBySession[sessionId] = true;
}

export function openPreviewTab(state: ArtifactState, sessionId: string, requestedId: string): void {
  const artifactId = resolveArtifactIdForDisplay(state.artifactsBySession[sessionId] ?? [], requestedId);
  const id = getPreviewTabId(artifactId);
  if (!findTab(state, sessionId, id)) {
    const tab = { id, artifactId, contentView: ArtifactContentView.Preview, openedAt: Date.now() };
    state.previewTabsBySession[sessionId] = [...tabsOf(state, sessionId), tab];
  }
  activatePreviewTab(state, sessionId, id);
}

/** A tab follows its artifact when a better record takes the place of the old one. */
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

/** After tabs went: the active one, if it went too, hands over to the one at the given place. */
export function keepTabActive(state: ArtifactState, sessionId: string, successor: number): void {
  const activeId = state.activePreviewTabIdBySession[sessionId];
  if (!activeId || findTab(state, sessionId, activeId)) return;
  const tabs = tabsOf(state, sessionId);
  const next = tabs[Math.min(successor, tabs.length - 1)];
  activatePreviewTab(state, sessionId, next?.id ?? null);
}

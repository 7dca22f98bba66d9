/*
 * Picks the action that belongs to a special tab and dispatches it for the session. The focus
 * stays where it is.
 */
import { ArtifactSpecialTab, artifactSlice } from '@window/state/artifact';
import { store } from '@window/state/store';

const { activateArtifactFileListTab, activateArtifactBrowserTab, activateArtifactSubagentTab } = artifactSlice.actions;

/**
 * A new kind of tab needs its action here, as the lookup has no fallback.
 */
const ACTIVATE = {
  [ArtifactSpecialTab.FileList]: activateArtifactFileListTab,
  [ArtifactSpecialTab.Browser]: activateArtifactBrowserTab,
  [ArtifactSpecialTab.Subagents]: activateArtifactSubagentTab,
};

/** Opens the tab, and the panel with it. */
export function showSpecialTab(sessionId: string, tab: ArtifactSpecialTab): void {
  store.dispatch(ACTIVATE[tab]({ sessionId }));
}

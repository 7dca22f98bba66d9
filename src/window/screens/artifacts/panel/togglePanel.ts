import { focusComposerIfNothingElse } from '@window/services/windowEvents';
import { artifactSlice } from '@window/state/artifact';
import { store } from '@window/state/store';

/** Opens the panel with what it showed last, the list of files at first. */
export function togglePanel(sessionId: string): void {
  if (store.getState().artifact.panelOpenBySession[sessionId]) closePanel(sessionId);
  else {
    store.dispatch(artifactSlice.actions.togglePanel({ sessionId }));
    focusPanel();
  }
}

export function closePanel(sessionId: string): void {
  store.dispatch(artifactSlice.actions.closePanel({ sessionId }));
  focusComposerIfNothingElse();
}

/** For what the user opens. What opens by itself leaves the focus where it is. */
export function focusPanel(): void {
  setTimeout(() => findShownTab()?.focus());
}

export const findShownTab = () =>
  document.querySelector<HTMLElement>('[data-artifact-panel] [role=tab][aria-selected=true]');

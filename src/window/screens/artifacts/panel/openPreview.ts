import type { Artifact } from '@window/services/artifacts';
import { artifactSlice } from '@window/state/artifact';
import { store } from '@window/state/store';
import { focusPanel } from './togglePanel';

/** Shows a result in a tab of the panel. */
export function openPreview({ sessionId, id: artifactId }: Artifact): void {
  store.dispatch(artifactSlice.actions.openArtifactPreviewTab({ sessionId, artifactId }));
  focusPanel();
}

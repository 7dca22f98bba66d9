import type { Artifact } from '@window/services/artifacts';
import { artifactSlice } from '@window/state/artifact';
import { store } from '@window/state/store';

/** The previews read a file again whenever its version changes. */
export function refreshArtifact(artifact: Artifact): void {
  const { sessionId } = artifact;
  store.dispatch(
    artifactSlice.actions.addArtifact({ sessionId, artifact: { ...artifact, contentVersion: Date.now() } }),
  );
}

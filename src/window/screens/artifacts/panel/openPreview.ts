import { type Artifact, ArtifactTypeValue } from '@window/services/artifacts';
import { isInBrowser } from '@window/services/capabilities';
import { artifactSlice } from '@window/state/artifact';
import { store } from '@window/state/store';
import { openHtmlFileInBrowser, openLocalServiceInBrowser } from '../browser/open';
import { focusPanel } from './togglePanel';

/** Shows a result in a tab of the panel, and a web service in the panel's browser. */
export function openPreview(artifact: Artifact): void {
  const { sessionId, id: artifactId, type } = artifact;
  if (type === ArtifactTypeValue.LocalService) openLocalServiceInBrowser(artifact);
  else store.dispatch(artifactSlice.actions.openArtifactPreviewTab({ sessionId, artifactId }));
  focusPanel();
}

/** Shows a result as its card promises: a web page in the panel's browser, too, where the panel has one. */
export function openResult(artifact: Artifact): void {
  const { sessionId, type, filePath } = artifact;
  if (type === ArtifactTypeValue.Html && filePath && !isInBrowser()) {
    void openHtmlFileInBrowser(sessionId, filePath);
    focusPanel();
  } else openPreview(artifact);
}

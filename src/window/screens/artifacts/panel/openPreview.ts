import { type Artifact, ArtifactTypeValue } from '@window/services/artifacts';
import { t } from '@window/services/i18n';
import { showErrorToast } from '@window/services/windowEvents';
import { artifactSlice } from '@window/state/artifact';
import { store } from '@window/state/store';
import { focusPanel } from './togglePanel';

/** Shows a result in a tab of the panel, and a web service, which needs a browser, in the user's own. */
export function openPreview({ sessionId, id: artifactId, type, url, content }: Artifact): void {
  if (type === ArtifactTypeValue.LocalService) {
    void openOutside(url || content);
    return;
  }
  store.dispatch(artifactSlice.actions.openArtifactPreviewTab({ sessionId, artifactId }));
  focusPanel();
}

async function openOutside(url: string): Promise<void> {
  const answer = await window.desktopBridge.shell.openExternal(url);
  if (!answer.success) showErrorToast(answer.error || t('openFileFailed'));
}

import { escapeHtml } from '@shared/escapeHtml';
import { type Artifact, ArtifactTypeValue } from '@window/services/artifacts';
import { openLocalPathWithToast } from '@window/services/localFileActions';
import { showErrorToast } from '@window/services/windowEvents';
import { reportArtifactPreviewAction } from '../analytics';
import { readWholeText } from './readWholeText';

/** Shows a result in its own program, or as a page in the user's browser where it has none. */
export async function openArtifactOutside(artifact: Artifact): Promise<void> {
  const { type, filePath } = artifact;
  reportArtifactPreviewAction({
    actionType: 'open_in_browser',
    source: 'artifact_panel',
    artifact,
    params: { openTarget: 'external_browser' },
  });
  if (filePath && type !== ArtifactTypeValue.Mermaid) {
    await openLocalPathWithToast(filePath);
    return;
  }
  try {
    const page = await buildBrowserHtml(artifact);
    if (!page) return;
    const answer = await window.desktopBridge.shell.openHtmlInBrowser(page);
    if (!answer.success) showErrorToast(answer.error);
  } catch (error) {
    showErrorToast((error as Error).message);
  }
}

/** A page that stands for itself; nothing for kinds that no page can show. */
export async function buildBrowserHtml({ id, type, title, content, filePath }: Artifact): Promise<string | undefined> {
  const text = content || (filePath ? await readWholeText(filePath) : '');
  if (!text) return undefined;
  if (type === ArtifactTypeValue.Html) return text;
  if (type === ArtifactTypeValue.Svg) return pageOf(title, text, '#f3f4f6');
  if (type !== ArtifactTypeValue.Mermaid) return undefined;
  const { renderDiagram } = await import('../previews/mermaid/diagrams');
  return pageOf(title, await renderDiagram(id, text), '#fff');
}

/** As a picture, a drawing can run no scripts there either. */
function pageOf(title: string, drawing: string, background: string): string {
  const address = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(drawing)}`;
  return `<!doctype html>
<meta charset="utf-8">
<title>${escapeHtml(title)}</title>
<style>body { margin: 0; min-height: 100vh; display: grid; place-items: center; background: ${background} }</style>
<img alt="" src="${escapeHtml(address)}">
`;
}

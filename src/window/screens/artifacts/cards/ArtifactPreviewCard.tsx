/*
 * Draws one result as a row with a wide button that opens the preview and, where the descriptor
 * allows it, a menu of other ways to open it. The menu stands beside the button rather than inside
 * it, so a press on the arrow does not also open the preview.
 */
import type { Artifact } from '@window/services/artifacts';
import { usePreviewOpener } from '../panel/previewOpener';
import { ArtifactPreviewIdentity } from './ArtifactPreviewIdentity';
import { getPreviewCardDescriptor } from './descriptor';
import { OpenDropdown } from './OpenDropdown';

/** One result below an answer. A press shows it beside the conversation, its arrow offers other programs. */
export function ArtifactPreviewCard({ artifact }: { artifact: Artifact }) {
  const openPreview = usePreviewOpener();
  const { supportsOpenMenu } = getPreviewCardDescriptor(artifact);
  return (
    <div className="group/card flex w-full max-w-96 items-center rounded-lg border bg-surface pr-1.5 transition-colors hover:bg-surface-hover">
      <button
        type="button"
        title={artifact.filePath ?? artifact.url}
        className="min-w-0 flex-1 rounded-lg px-3 py-2 text-left"
        onClick={() => openPreview(artifact)}
      >
        <ArtifactPreviewIdentity artifact={artifact} />
      </button>
      {supportsOpenMenu && <OpenDropdown artifact={artifact} />}
    </div>
  );
}

/*
 * Feeds the file list from the store and sends a chosen file to openPreview.
 */
import { useAppSelector } from '@window/state/store';
import { NO_ARTIFACTS } from '../noArtifacts';
import { openPreview } from '../panel/openPreview';
import type { SpecialTabProps } from '../specialTabs';
import { FileDirectoryView } from './FileDirectoryView';

/** Everything that the agent made in the session. */
export function FileListTab({ sessionId }: SpecialTabProps) {
  // A session without an entry gets the shared empty list, whose unchanged identity keeps the view
  // from sorting anew.
  const artifacts = useAppSelector(({ artifact }) => artifact.artifactsBySession[sessionId]) ?? NO_ARTIFACTS;
  const selectedId = useAppSelector(({ artifact }) => artifact.selectedArtifactId);
  return <FileDirectoryView artifacts={artifacts} selectedId={selectedId} onSelect={openPreview} />;
}

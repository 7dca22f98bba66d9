/*
 * Lists the videos among the artifacts by file name, with a button that reveals each in its
 * folder.
 */
import type { Artifact } from '@window/services/artifacts';
import { t } from '@window/services/i18n';
import { revealLocalPathWithToast } from '@window/services/localFileActions';
import { FolderOpen } from 'lucide-react';

/** Generated videos, each file once. */
export function VideoArtifactPathList({ artifacts }: { artifacts: readonly Artifact[] }) {
  // Other types and videos without a path fall out here. The set keeps the order of first
  // appearance, and its unique paths can serve as React keys below.
  const paths = new Set(artifacts.flatMap(({ type, filePath }) => (type === 'video' && filePath ? [filePath] : [])));
  return [...paths].map(path => (
    <div key={path} className="my-1 flex items-center gap-3 text-small">
      <span className="min-w-0 truncate text-text-secondary">{path.split('/').at(-1)}</span>
      <button
        type="button"
        className="flex shrink-0 items-center gap-1 text-primary hover:underline"
        onClick={() => revealLocalPathWithToast(path)}
      >
        <FolderOpen aria-hidden="true" className="size-3.5" />
        {t('showInFolder')}
      </button>
    </div>
  ));
}

/*
 * Draws a card for a file that has a path. The wide button hands the artifact to the preview, and
 * the small one reveals the path in its folder.
 */
import type { Artifact } from '@window/services/artifacts';
import { t } from '@window/services/i18n';
import { revealLocalPathWithToast } from '@window/services/localFileActions';
import { FileTypeIcon, IconButton } from '@window/widgets';
import { FolderOpen } from 'lucide-react';
import { openPreview } from '../../../artifacts';

/** Shows the file beside the conversation; a second button shows where it is. */
export function FileCard({ artifact }: { artifact: Artifact }) {
  const { title, fileName, filePath } = artifact;
  // Without a path there is neither a folder to show nor a place to reveal, so no card is drawn.
  if (!filePath) return null;
  const name = fileName || title;
  // Removes the last separator, of either kind, and what follows it: `/work/notes/a.md` becomes
  // `/work/notes`. A name without a separator stays whole, and `/a.md` leaves an empty text.
  const folder = filePath.replace(/[\\/][^\\/]*$/, '');
  return (
    <div className="flex w-full max-w-96 items-center rounded-lg border bg-surface pr-1.5 transition-colors hover:bg-surface-hover">
      <button
        type="button"
        title={filePath}
        className="flex min-w-0 flex-1 items-center gap-3 rounded-lg px-3 py-2 text-left"
        onClick={() => openPreview(artifact)}
      >
        <FileTypeIcon fileName={name} className="size-6 shrink-0" />
        <span className="min-w-0">
          <span className="block truncate font-medium">{name}</span>
          {/* Cut at its beginning: its last folders say where the file is. */}
          <span dir="rtl" className="block truncate text-left text-small text-text-muted">
            <bdi>{folder}</bdi>
          </span>
        </span>
      </button>
      <IconButton label={t('showInFolder')} size="small" onClick={() => revealLocalPathWithToast(filePath)}>
        <FolderOpen aria-hidden="true" className="size-4" />
      </IconButton>
    </div>
  );
}

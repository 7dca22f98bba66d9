/*
 * Draws the icon and the two lines of text that identify a result, all taken from its descriptor.
 * Websites get a globe; for the other kinds the icon follows from the file name.
 */
import type { Artifact } from '@window/services/artifacts';
import { FileTypeIcon } from '@window/widgets';
import { Globe } from 'lucide-react';
import { getPreviewCardDescriptor, PreviewCardDisplayKind } from './descriptor';

/** Icon, name and kind of a result. Within a `group/card` the kind gives way to what a press does. */
export function ArtifactPreviewIdentity({ artifact }: { artifact: Artifact }) {
  const { displayKind, iconFileName, title, subtitle, hoverSubtitle } = getPreviewCardDescriptor(artifact);
  // Both second lines are in the page at once, and only the styles swap them, so hovering needs no
  // state. The icon and the hover text are hidden from assistive technology, as they only add to
  // title and kind.
  return (
    <span className="flex min-w-0 items-center gap-3">
      <span aria-hidden="true" className="flex size-6 shrink-0 items-center justify-center">
        {displayKind === PreviewCardDisplayKind.Website ? (
          <Globe size={22} strokeWidth={1.5} className="text-primary" />
        ) : (
          <FileTypeIcon fileName={iconFileName} className="size-6" />
        )}
      </span>
      <span className="min-w-0">
        <span title={title} className="block truncate font-medium">
          {title}
        </span>
        <span className="block truncate text-small text-text-muted group-hover/card:hidden">{subtitle}</span>
        <span aria-hidden="true" className="hidden truncate text-small text-text-muted group-hover/card:block">
          {hoverSubtitle}
        </span>
      </span>
    </span>
  );
}

/*
 * Shows the pictures of an answer in a wrapping row, and tells whether an answer's text holds
 * nothing besides the picture marker.
 */
import type { Artifact } from '@window/services/artifacts';
import { useLoadableSrc } from '@window/services/loadableSrc';
import { toLocalFileSrc } from '@window/services/localFileSrc';

/** An answer that only says that there is a picture. */
export const isMediaMarkerOnly = (content: string) => content.replace(/\s*MEDIA\s*/gi, '').trim() === '';

export function MediaImageInline({ artifacts }: { artifacts: readonly Artifact[] }) {
  return (
    <div className="my-2 flex flex-wrap gap-2">
      {artifacts.map(({ id, title, filePath, content }) => {
        // The file wins over inline content. An artifact with neither draws nothing.
        const src = filePath ? toLocalFileSrc(filePath) : content;
        return src && <InlineImage key={id} address={src} title={title} />;
      })}
    </div>
  );
}

/**
 * A component of its own, because a hook must not be called inside the loop above, whose length
 * can change.
 */
function InlineImage({ address, title }: { address: string; title: string }) {
  return <img src={useLoadableSrc(address)} alt={title} className="max-h-60 max-w-80 rounded-lg object-contain" />;
}

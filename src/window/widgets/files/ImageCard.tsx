/*
 * Draws a square thumbnail that opens a full preview when clicked, or a glyph while there is
 * nothing to show. `useThumbnail` supplies the source, from memory or read through the desktop
 * bridge, and the card turns to the glyph again if the browser cannot draw it.
 */
import { isInlineAttachment } from '@window/services/cowork/payload/mediaMentions';
import { Image as ImageGlyph } from 'lucide-react';
import { useEffect, useState } from 'react';
import { classNames } from '../classNames';
import type { AttachmentCardProps } from './AttachmentCard';
import { ImagePreviewModal, type PreviewImage } from './ImagePreviewModal';
import { RemoveButton } from './RemoveButton';

export function ImageCard({ attachment, label, onRemove }: AttachmentCardProps) {
  const { path, name } = attachment;
  const { src, isLoading } = useThumbnail(attachment);
  // Keeps the source that failed and not a mere flag, so a new source gets its own try.
  const [brokenSrc, setBrokenSrc] = useState<string>();
  const [preview, setPreview] = useState<PreviewImage>();

  return (
    <div title={path} className="relative size-[72px] shrink-0 overflow-hidden rounded-xl border bg-surface">
      {src && src !== brokenSrc ? (
        <button type="button" onClick={() => setPreview({ src, name, alt: name })} className="block size-full">
          <img
            src={src}
            alt={name}
            draggable={false}
            onError={() => setBrokenSrc(src)}
            className="size-full object-cover"
          />
        </button>
      ) : (
        <div className="flex size-full items-center justify-center text-text-muted">
          <ImageGlyph size={24} strokeWidth={1.5} className={classNames(isLoading && 'animate-pulse')} />
        </div>
      )}
      {label && (
        <div className="pointer-events-none absolute inset-x-0 bottom-0 truncate bg-black/65 px-1.5 py-0.5 text-center text-caption text-white">
          {label}
        </div>
      )}
      {onRemove && <RemoveButton onClick={() => onRemove(path)} />}
      <ImagePreviewModal image={preview} onClose={() => setPreview(undefined)} />
    </div>
  );
}

/** The picture in memory, else the one that lies at the path. */
function useThumbnail(attachment: AttachmentCardProps['attachment']): { src?: string; isLoading: boolean } {
  const { path, dataUrl } = attachment;
  const [read, setRead] = useState<{ path: string; src?: string }>();
  // Without a read and without `dataUrl` there is no source, and the glyph stands still.
  const mustRead = !dataUrl && path !== '' && !isInlineAttachment(attachment);

  useEffect(() => {
    if (!mustRead) return;
    // Drops an answer that comes after the path has changed or the card is gone.
    let isCurrent = true;
    window.desktopBridge.dialog
      .readFileAsDataUrl(path)
      .then(answer => (answer.success ? answer.dataUrl : undefined))
      .catch(() => undefined)
      .then(src => isCurrent && setRead({ path, src }));
    return () => {
      isCurrent = false;
    };
  }, [mustRead, path]);

  // After a change of path the state still holds the old answer, which must not show under the new
  // path. A failed read is stored without `src`, so it counts as read and ends the pulsing.
  const isRead = read?.path === path;
  return { src: dataUrl || (mustRead && isRead ? read.src : undefined), isLoading: mustRead && !isRead };
}

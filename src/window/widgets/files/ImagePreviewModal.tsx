/*
 * Shows one picture with its caption in a modal layer for as long as `image` is given. The inner
 * component is mounted anew for each opening, so its focus handling and key listener start then
 * and end with the closing, when `useDialogFocus` gives the focus back. The caller owns `image`
 * and must clear it in `onClose`.
 */
import { hasText } from '@shared/cowork/text';
import { t } from '@window/services/i18n';
import { X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { getImageLabel } from '../attachments';
import { Modal } from '../dialogs/Modal';
import { useDialogFocus } from '../dialogs/useDialogFocus';

export interface PreviewImage {
  src: string;
  name?: string;
  title?: string;
  alt?: string;
}

interface ImagePreviewModalProps {
  /** Absent while nothing is shown. */
  image?: PreviewImage;
  onClose(): void;
}

/** One picture over the whole window. */
export function ImagePreviewModal({ image, onClose }: ImagePreviewModalProps) {
  return image ? <Preview image={image} onClose={onClose} /> : null;
}

function Preview({ image, onClose }: Required<ImagePreviewModalProps>) {
  // No `onEscape` is passed, because the listener below handles that key.
  const panelRef = useDialogFocus<HTMLDivElement>();
  const latestOnClose = useRef(onClose);
  // The listener is added once, so it reads the newest `onClose` from this ref.
  latestOnClose.current = onClose;
  // Takes the first of name, title and alt that `hasText` accepts.
  const caption = getImageLabel({ name: [image.name, image.title, image.alt].find(hasText) });

  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.stopImmediatePropagation(); // a dialog below would close as well
      latestOnClose.current();
    };
    // Capturing on the window runs before the listeners that `useDialogFocus` puts on panels. The
    // removal needs the same `true`, or the listener would stay.
    window.addEventListener('keydown', onKeyDown, true);
    return () => window.removeEventListener('keydown', onKeyDown, true);
  }, []);

  return (
    <Modal
      onClose={onClose}
      overlayClassName="fixed inset-0 z-[10000] flex items-center justify-center bg-black/75 animate-appear"
    >
      <div
        ref={panelRef}
        role="dialog"
        aria-modal="true"
        aria-label={caption}
        tabIndex={-1}
        className="flex flex-col items-center gap-3 outline-none"
      >
        <button
          type="button"
          aria-label={t('close')}
          title={t('close')}
          onClick={onClose}
          className="fixed top-4 right-4 flex size-9 items-center justify-center rounded-full bg-black/60 text-white"
        >
          <X size={18} />
        </button>
        <div className="max-w-[min(90vw,720px)] truncate rounded-full bg-black/60 px-3 py-1 text-small text-white">
          {caption}
        </div>
        <img
          src={image.src}
          alt={image.alt || caption}
          draggable={false}
          className="max-h-[calc(100vh-11rem)] max-w-[calc(100vw-3.5rem)] object-contain"
        />
      </div>
    </Modal>
  );
}

import { type MouseEvent, type ReactNode, useRef } from 'react';
import { createPortal } from 'react-dom';

interface ModalProps {
  /** Only an exact false hides it. */
  isOpen?: boolean;
  onClose(): void;
  /** Look of the panel. */
  className?: string;
  /** Replaces the backdrop's classes. */
  overlayClassName?: string;
  onClick?(event: MouseEvent): void;
  children: ReactNode;
}

const BACKDROP = 'fixed inset-0 z-50 flex items-center justify-center bg-black/50 p-4 animate-appear';

/** The frame of a dialog. Keys and focus belong to what is inside; `Dialog` has both. */
export function Modal({ isOpen, onClose, className, overlayClassName = BACKDROP, onClick, children }: ModalProps) {
  // A drag that starts inside the panel, such as a text selection, must not close it.
  const pressBeganOutside = useRef(false);
  if (isOpen === false) return null;

  const frame = (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has Escape
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard has Escape
    <div
      className={overlayClassName}
      onMouseDown={event => {
        event.stopPropagation();
        const isOutside = event.target === event.currentTarget;
        // The second press of a double click was meant for the button that has opened the dialog.
        pressBeganOutside.current = isOutside && event.detail !== 2;
        // Otherwise the panel would lose the focus, and Escape and Tab would stop working.
        if (isOutside) event.preventDefault();
      }}
      onClick={event => {
        event.stopPropagation();
        if (event.target !== event.currentTarget || !pressBeganOutside.current) return;
        pressBeganOutside.current = false;
        onClose();
      }}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: only keeps events from the backdrop */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: only keeps events from the backdrop */}
      <div
        className={className}
        onMouseDown={event => {
          pressBeganOutside.current = false;
          event.stopPropagation();
        }}
        onClick={event => {
          event.stopPropagation();
          onClick?.(event);
        }}
      >
        {children}
      </div>
    </div>
  );
  return typeof document === 'undefined' ? frame : createPortal(frame, document.body);
}

/*
 * Draws one message with an icon in the middle of the window, and a close button if `onClose` is
 * given. It holds no state: `ToastHost` decides what shows and for how long. The pointer passes
 * through to what lies below, except on the close button and, for errors, on the message, so that
 * its text can be reached.
 */
import { CircleAlert, Info, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { classNames } from '../classNames';

interface ToastProps {
  message: ReactNode;
  closeLabel: string;
  /** Without it there is no close button. */
  onClose?(): void;
  isError?: boolean;
}

export function Toast({ message, closeLabel, onClose, isError }: ToastProps) {
  const Icon = isError ? CircleAlert : Info;
  const tint = isError ? 'bg-danger/15 text-danger' : 'bg-primary/15 text-primary';
  // This layer number lies above the image preview and both kinds of tooltip.
  return (
    <div className="pointer-events-none fixed inset-0 z-[10010] flex items-center justify-center">
      <div
        role="status"
        aria-live="polite"
        // It lies in the middle of the window, where the user may just be about to press something.
        className="flex w-fit max-w-[min(28rem,calc(100vw-2rem))] items-center gap-3 rounded-xl bg-surface-raised p-3 shadow-floating animate-grow"
      >
        <span className={`flex size-7 shrink-0 items-center justify-center rounded-full ${tint}`}>
          <Icon size={16} aria-hidden="true" />
        </span>
        <div className={classNames('min-w-0 wrap-anywhere', isError && 'pointer-events-auto')}>{message}</div>
        {onClose && (
          <button
            type="button"
            aria-label={closeLabel}
            onClick={onClose}
            className="pointer-events-auto flex size-6 shrink-0 items-center justify-center rounded-full text-text-muted transition-colors hover:bg-surface-hover hover:text-foreground"
          >
            <X size={14} />
          </button>
        )}
      </div>
    </div>
  );
}

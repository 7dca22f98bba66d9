/*
 * Asks the user to confirm or cancel one action. Escape, the backdrop, the cross and the cancel
 * button all end in `onCancel`. The component does not close itself: the caller has to stop
 * rendering it after either callback.
 */
import { t } from '@window/services/i18n';
import { TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '../controls/Button';
import { Dialog } from './Dialog';

interface ConfirmDialogProps {
  title: ReactNode;
  message: ReactNode;
  /** What will happen, as a verb. */
  confirmLabel: string;
  /**
   * Falls back to the translated "cancel" text.
   */
  cancelLabel?: string;
  /** Something is lost for good. */
  isDangerous?: boolean;
  onConfirm(): void;
  onCancel(): void;
}

/**
 * `data-autofocus` is true on exactly one button: on cancel for a dangerous action, otherwise on
 * confirm. `labels` collects the two label props that are not taken out by name.
 */
export function ConfirmDialog({ title, message, isDangerous, onConfirm, onCancel, ...labels }: ConfirmDialogProps) {
  return (
    <Dialog
      title={title}
      role="alertdialog"
      onClose={onCancel}
      className="w-[26rem]"
      actions={
        <>
          <Button onClick={onCancel} data-autofocus={isDangerous}>
            {labels.cancelLabel ?? t('cancel')}
          </Button>
          <Button look={isDangerous ? 'danger' : 'primary'} onClick={onConfirm} data-autofocus={!isDangerous}>
            {labels.confirmLabel}
          </Button>
        </>
      }
    >
      <div className="flex items-start gap-3">
        {isDangerous && (
          <span
            aria-hidden="true"
            className="flex size-8 shrink-0 items-center justify-center rounded-full bg-danger/10 text-danger"
          >
            <TriangleAlert size={16} />
          </span>
        )}
        <p className="min-w-0 self-center text-text-secondary wrap-anywhere">{message}</p>
      </div>
    </Dialog>
  );
}

import { t } from '@window/services/i18n';
import type { ReactNode } from 'react';
import { Button } from '../controls/Button';
import { Dialog } from './Dialog';

interface ConfirmDialogProps {
  title: ReactNode;
  message: ReactNode;
  /** What will happen, as a verb. */
  confirmLabel: string;
  cancelLabel?: string;
  /** Something is lost for good. */
  isDangerous?: boolean;
  onConfirm(): void;
  onCancel(): void;
}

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
      <p className="text-text-secondary wrap-anywhere">{message}</p>
    </Dialog>
  );
}

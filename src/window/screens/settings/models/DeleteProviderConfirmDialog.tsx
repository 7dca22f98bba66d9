/*
 * Asks for confirmation before a custom provider is deleted, naming it by its display name. It
 * deletes nothing itself: the answer goes to the caller through the callbacks.
 */
import type { ProviderConfig } from '@shared/app/appConfig';
import { t } from '@window/services/i18n';
import { getProviderDisplayName } from '@window/services/providers/keys';
import { ConfirmDialog } from '@window/widgets';
import { Trash2 } from 'lucide-react';

interface DeleteProviderConfirmDialogProps {
  providerKey: string;
  provider: ProviderConfig;
  onCancel(): void;
  onConfirm(): void;
}

/**
 * `answers` holds the two callbacks, which are passed to the dialog unchanged under the same
 * names.
 */
export function DeleteProviderConfirmDialog({ providerKey, provider, ...answers }: DeleteProviderConfirmDialogProps) {
  return (
    <ConfirmDialog
      title={
        <span className="flex items-center gap-2">
          <Trash2 size={18} className="text-danger" />
          {t('deleteCustomProviderTitle')}
        </span>
      }
      message={t('confirmDeleteCustomProviderNamed', { name: getProviderDisplayName(providerKey, provider) })}
      confirmLabel={t('deleteCustomProvider')}
      isDangerous
      {...answers}
    />
  );
}

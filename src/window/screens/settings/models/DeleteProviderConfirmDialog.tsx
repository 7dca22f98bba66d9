import type { ProviderConfig } from '@shared/app/appConfig';
import { t } from '@window/services/i18n';
import { getProviderDisplayName } from '@window/services/providers/keys';
import { ConfirmDialog } from '@window/widgets';

interface DeleteProviderConfirmDialogProps {
  providerKey: string;
  provider: ProviderConfig;
  onCancel(): void;
  onConfirm(): void;
}

export function DeleteProviderConfirmDialog({ providerKey, provider, ...answers }: DeleteProviderConfirmDialogProps) {
  return (
    <ConfirmDialog
      title={t('deleteCustomProviderTitle')}
      message={t('confirmDeleteCustomProviderNamed', { name: getProviderDisplayName(providerKey, provider) })}
      confirmLabel={t('deleteCustomProvider')}
      isDangerous
      {...answers}
    />
  );
}

import { t } from '@window/services/i18n';
import { Button, Dialog } from '@window/widgets';

/** Says why a model that the account offers cannot be chosen yet. */
export function ModelAccessPromptModal({ onClose }: { onClose(): void }) {
  return (
    <Dialog title={t('modelSelectorAgenticNotReadyTitle')} onClose={onClose} className="w-[24rem]">
      <p className="text-text-secondary">{t('serverModelAgenticNotReady')}</p>
      <Button look="primary" onClick={onClose} data-autofocus className="mt-5 w-full">
        {t('modelSelectorAgenticNotReadyBtn')}
      </Button>
    </Dialog>
  );
}

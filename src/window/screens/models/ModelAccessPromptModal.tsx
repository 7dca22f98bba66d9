import type { ValueOf } from '@shared/valueOf';
import { authService, getPortalPricingUrl, openPortalUrl } from '@window/services/auth';
import { t } from '@window/services/i18n';
import { Button, Dialog } from '@window/widgets';

export const ModelAccessPromptKind = {
  /** The account offers the model, but it cannot work on tasks yet. */
  AgenticNotReady: 'agentic_not_ready',
  /** The model comes with an account, and nobody is signed in. */
  Login: 'login',
} as const;
export type ModelAccessPromptKind = ValueOf<typeof ModelAccessPromptKind>;

const TEXTS = {
  [ModelAccessPromptKind.AgenticNotReady]: {
    title: 'modelSelectorAgenticNotReadyTitle',
    description: 'serverModelAgenticNotReady',
    button: 'modelSelectorAgenticNotReadyBtn',
  },
  [ModelAccessPromptKind.Login]: {
    title: 'modelSelectorLoginTitle',
    description: 'modelSelectorLoginDesc',
    button: 'modelSelectorLoginBtn',
  },
} as const;

interface ModelAccessPromptModalProps {
  promptKind: ModelAccessPromptKind;
  onClose(): void;
}

/** Says why a model cannot be chosen yet, and leads to the sign-in if that is what it needs. */
export function ModelAccessPromptModal({ promptKind, onClose }: ModelAccessPromptModalProps) {
  const texts = TEXTS[promptKind];
  const needsLogin = promptKind === ModelAccessPromptKind.Login;
  const accept = () => {
    onClose();
    if (needsLogin) void authService.login();
  };
  const learnMore = () => {
    onClose();
    void openPortalUrl(getPortalPricingUrl());
  };
  return (
    <Dialog title={t(texts.title)} onClose={onClose} className="w-[24rem]">
      <p className="text-text-secondary">{t(texts.description)}</p>
      <Button look="primary" onClick={accept} data-autofocus className="mt-5 w-full">
        {t(texts.button)}
      </Button>
      {needsLogin && (
        <Button look="quiet" onClick={learnMore} className="mt-2 w-full">
          {t('modelSelectorLearnMore')}
        </Button>
      )}
    </Dialog>
  );
}

/*
 * Asks the user to accept or reject the privacy policy. It stores no decision: the two buttons
 * call the owner's callbacks, and the owner has to remove the dialog. Opening the policy in the
 * browser leaves the dialog as it is.
 */
import { PRIVACY_POLICY_URL } from '@shared/serviceAddresses';
import { t } from '@window/services/i18n';
import { Button, Modal, useDialogFocus } from '@window/widgets';
import { useId } from 'react';

interface PrivacyDialogProps {
  onAccept(): void;
  onReject(): void;
}

/** Has no close button and ignores Escape, since the user has to choose. */
export function PrivacyDialog({ onAccept, onReject }: PrivacyDialogProps) {
  // Links the heading to the panel's aria-labelledby with an id that is unique on the page.
  const titleId = useId();
  const panelRef = useDialogFocus<HTMLDivElement>();
  // The translation marks where the link goes: "Read {link} first." becomes "Read " and " first.".
  // Without the marker the whole text stands before the link and nothing follows it.
  const [before, after = ''] = t('privacyDialogDesc').split('{link}');
  return (
    <Modal onClose={() => {}} className="max-w-full">
      <div
        ref={panelRef}
        role="alertdialog"
        aria-modal="true"
        aria-labelledby={titleId}
        tabIndex={-1}
        className="w-[26rem] max-w-full rounded-xl bg-surface-raised p-6 shadow-floating outline-none animate-grow"
      >
        <h2 id={titleId} className="text-title font-semibold">
          {t('privacyDialogTitle')}
        </h2>
        <p className="mt-3 text-text-secondary">
          {before}
          <button
            type="button"
            onClick={() => window.desktopBridge.shell.openExternal(PRIVACY_POLICY_URL)}
            className="text-primary hover:underline"
          >
            {t('privacyDialogLinkText')}
          </button>
          {after}
        </p>
        <div className="mt-6 grid grid-cols-2 gap-3">
          <Button size="large" onClick={onReject}>
            {t('privacyDialogReject')}
          </Button>
          <Button size="large" look="primary" data-autofocus onClick={onAccept}>
            {t('privacyDialogAccept')}
          </Button>
        </div>
      </div>
    </Modal>
  );
}

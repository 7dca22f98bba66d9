/*
 * Shows the code of a device sign-in with a copy button, and below it the address of the page
 * where the code is entered.
 */
import { t } from '@window/services/i18n';
import { MessageCopyButton } from '@window/widgets/text';
import { PageAddress } from './PageAddress';
import type { DeviceCode } from './providerSignIn';

/** What the user needs on the provider's page. */
export function DeviceCodeCard({ userCode, verificationUri }: DeviceCode) {
  // The code is made selectable, so it can also be marked and copied by hand.
  return (
    <div className="flex flex-col items-start gap-2 rounded-lg border bg-surface px-4 py-3">
      <p>{t('signInEnterCode')}</p>
      <p className="flex items-center gap-2">
        <span className="font-mono text-display font-semibold tracking-wider select-text">{userCode}</span>
        <MessageCopyButton content={userCode} />
      </p>
      <PageAddress address={verificationUri} />
    </div>
  );
}

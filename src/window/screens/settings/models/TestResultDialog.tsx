/*
 * Shows how a connection test ended: the provider, success or failure, and the message. It decides
 * nothing itself, as the parent mounts it while there is a result and removes it through the close
 * callback.
 */
import { t } from '@window/services/i18n';
import { getProviderDisplayName, isCustomProvider } from '@window/services/providers/keys';
import { Button, classNames, Dialog } from '@window/widgets';
import { CircleCheck, CircleX } from 'lucide-react';
import type { TestResult } from './testConnection';

export function TestResultDialog({ result, onClose }: { result: TestResult; onClose(): void }) {
  // A custom provider appears under its key, a built-in one under its display name. The status is
  // optional: if it is set, it is joined to the outcome as a labelled value, otherwise the outcome
  // stands alone.
  const { provider, success, message, status } = result;
  const outcome = t(success ? 'connectionSuccess' : 'connectionFailed');
  const Icon = success ? CircleCheck : CircleX;
  return (
    <Dialog
      title={t('connectionTestResult')}
      onClose={onClose}
      className="w-[26rem]"
      actions={
        <Button look="primary" onClick={onClose} data-autofocus>
          {t('close')}
        </Button>
      }
    >
      <p className="flex flex-wrap items-center gap-x-2">
        <span className="font-medium">{isCustomProvider(provider) ? provider : getProviderDisplayName(provider)}</span>
        <span className="text-text-muted">•</span>
        <span className={classNames('flex items-center gap-1.5', success ? 'text-success' : 'text-danger')}>
          <Icon size={16} />
          {status ? t('labelled', { label: outcome, value: status }) : outcome}
        </span>
      </p>
      <p className="mt-2 max-h-60 overflow-y-auto whitespace-pre-line text-text-secondary wrap-anywhere">{message}</p>
    </Dialog>
  );
}

/*
 * Asks for the password of an export or import and gives it to the answer callback. Cancel and
 * closing call that callback without a value, so whoever asked hears back in either case. The
 * error of a failed try appears at the field.
 */
import { t } from '@window/services/i18n';
import { Button, Dialog, Field, SecretInput } from '@window/widgets';
import { useId, useState } from 'react';
import type { PasswordQuestion } from './useProviderExchange';

export function PasswordDialog({ purpose, error, answer }: PasswordQuestion) {
  // Links the form to its submit button, which is drawn outside it in the dialog's actions.
  const formId = useId();
  const [password, setPassword] = useState('');
  // Anything other than an export gets the import texts.
  const isExport = purpose === 'export';
  return (
    <Dialog
      title={t(isExport ? 'exportPasswordTitle' : 'importPasswordTitle')}
      keepsOpen
      onClose={() => answer()}
      className="w-[26rem]"
      actions={
        <>
          <Button onClick={() => answer()}>{t('cancel')}</Button>
          <Button type="submit" form={formId} look="primary" disabled={!password}>
            {t(isExport ? 'exportProviders' : 'importProviders')}
          </Button>
        </>
      }
    >
      <form
        id={formId}
        className="flex flex-col gap-4"
        onSubmit={event => {
          event.preventDefault();
          // Guards the submission itself, in addition to the disabled button, so an empty password
          // is never given as an answer.
          if (password) answer(password);
        }}
      >
        <p className="text-text-secondary">{t(isExport ? 'exportPasswordHint' : 'importPasswordHint')}</p>
        <Field label={t('exportPassword')} error={error}>
          <SecretInput
            data-autofocus
            aria-label={t('exportPassword')}
            aria-invalid={error !== undefined}
            value={password}
            onChange={event => setPassword(event.target.value)}
          />
        </Field>
      </form>
    </Dialog>
  );
}

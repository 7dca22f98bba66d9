/*
 * Renders the form for one mail account and passes each edit to the hook result it gets from its
 * parent. Typed text goes through updateAccount, which only changes what is shown, and saveTyped
 * stores it when a field loses the focus. The provider choice and the switches go through
 * changeAccount, which stores at once. Submitting the form stores pending text and then starts a
 * connection test. The only state kept here is whether the advanced part is open.
 */
import type { EmailSkillAccount } from '@shared/skills/email';
import { t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';
import { Button, Field, FormError, SecretInput, Select, SettingRow, Spinner, Switch, TextInput } from '@window/widgets';
import { ArrowLeft, ChevronDown, ChevronRight } from 'lucide-react';
import { type InputHTMLAttributes, useEffect, useRef, useState } from 'react';
import { getAccountDisplayName } from './rules/accounts';
import { CUSTOM_PROVIDER, getProviderChanges, PROVIDER_PRESETS } from './rules/providerPresets';
import { TestResult } from './TestResult';
import type { useEmailAccounts } from './useEmailAccounts';

/**
 * Maps each account field to its own name if its type fits Value and to never otherwise, then
 * reads out the union of the names left. FieldsOf<string> contains 'imapHost' but not 'imapPort',
 * which is a number, so a port can't be passed to textField by mistake.
 */
type FieldsOf<Value> = {
  [Name in keyof EmailSkillAccount]: EmailSkillAccount[Name] extends Value ? Name : never;
}[keyof EmailSkillAccount];

interface AccountDetailProps {
  /**
   * The parent's hook result, not a second call of the hook: that would load its own copy of the
   * accounts and miss the edits made in the other one.
   */
  accounts: ReturnType<typeof useEmailAccounts>;
  /**
   * Comes from the same config as `accounts`, so it is a new object after each keystroke.
   */
  account: EmailSkillAccount;
}

export function AccountDetail({ accounts, account }: AccountDetailProps) {
  const { id, provider } = account;
  // The custom provider brings no servers, so the fields for them are open from the start. The
  // value is read on mount only; the parent's key on the account id mounts a new form for another
  // account.
  const [isAdvanced, setIsAdvanced] = useState(provider === CUSTOM_PROVIDER);
  const backButton = useRef<HTMLButtonElement>(null);
  // The list that was clicked is gone by now, so the focus would be lost without a new place. Runs
  // once, or it would take the focus away from a field while typing.
  useEffect(() => backButton.current?.focus(), []);
  // Undefined for a new account, whose provider is still '', and for a provider without an entry
  // in the table.
  const preset = PROVIDER_PRESETS[provider];

  const handleProviderChange = (chosen: string) => {
    // Only opens the advanced part. Choosing another provider later leaves it as the user has it.
    if (chosen === CUSTOM_PROVIDER) setIsAdvanced(true);
    accounts.changeAccount(id, getProviderChanges(chosen));
  };
  // `name` takes only string fields, because the input hands back a string. `rest` is spread last,
  // so a value or onChange in it would replace the ones set here.
  const textField = (label: TextKey, name: FieldsOf<string>, rest?: InputHTMLAttributes<HTMLInputElement>) => (
    <Field label={t(label)}>
      <TextInput
        value={account[name]}
        onChange={event => accounts.updateAccount(id, { [name]: event.target.value })}
        {...rest}
      />
    </Field>
  );
  // Drops all but digits and keeps the first five: 'a58b7' becomes 587 and '123456' becomes 12345.
  // An emptied field is stored as 0, because Number('') is 0, and 0 is shown as an empty field
  // again, so the user can clear it and type anew.
  const portField = (name: 'imapPort' | 'smtpPort') => (
    <Field label={t('emailPort')}>
      <TextInput
        inputMode="numeric"
        value={account[name] || ''}
        onChange={event =>
          accounts.updateAccount(id, { [name]: Number(event.target.value.replace(/\D/g, '').slice(0, 5)) })
        }
      />
    </Field>
  );
  // `turn` translates the new switch position into account changes, so one switch can set several
  // fields or the opposite of what it shows. The certificate switch does both: it is on if either
  // server's check is off, and turning it on sets both imapRejectUnauthorized and
  // smtpRejectUnauthorized to false.
  const switchRow = (label: TextKey, hint: TextKey | undefined, isOn: boolean, turn: (isOn: boolean) => object) => (
    <SettingRow label={t(label)} hint={hint && t(hint)}>
      <Switch label={t(label)} checked={isOn} onChange={isOn => accounts.changeAccount(id, turn(isOn))} />
    </SettingRow>
  );

  // Blur events bubble in React, so the one onBlur on the form serves every field in it. It also
  // fires when a button loses the focus, and saveTyped then returns early if nothing was typed.
  return (
    <form
      className="flex flex-col gap-4"
      onBlur={accounts.saveTyped}
      onSubmit={event => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        // Pressing Enter submits while the field keeps the focus, so no blur has stored its text
        // yet.
        accounts.saveTyped();
        // Tests the account as it is shown, typed text included, without waiting for the write.
        // The button stays clickable during a test; the handler ignores such a click.
        void accounts.handleConnectivityTest(account);
      }}
    >
      <div className="flex items-center gap-2">
        <Button
          ref={backButton}
          look="quiet"
          className="-ml-3"
          icon={<ArrowLeft size={15} />}
          onClick={accounts.backToOverview}
        >
          {t('emailAllAccounts')}
        </Button>
        <h3 className="min-w-0 truncate font-medium">{getAccountDisplayName(account)}</h3>
      </div>
      <Field
        label={t('emailProvider')}
        hint={
          (preset?.hint || preset?.helpUrl) && (
            <>
              {preset.hint && `${t(preset.hint)} `}
              {preset.helpUrl && (
                <button
                  type="button"
                  className="text-primary hover:underline"
                  onClick={() => void window.desktopBridge.shell.openExternal(preset.helpUrl!)}
                >
                  {t('emailProviderHelp')}
                </button>
              )}
            </>
          )
        }
      >
        <Select
          value={provider}
          placeholder={t('emailProviderChoose')}
          options={Object.entries(PROVIDER_PRESETS).map(([value, { label }]) => ({
            value,
            label: label || t('emailProviderCustom'),
          }))}
          onChange={handleProviderChange}
        />
      </Field>
      {textField('emailAddress', 'email', { type: 'email', placeholder: 'name@example.com' })}
      <Field label={t('emailPassword')}>
        <SecretInput
          aria-label={t('emailPassword')}
          value={account.password}
          onChange={event => accounts.updateAccount(id, { password: event.target.value })}
        />
      </Field>
      <div className="flex flex-col gap-3">
        {/* Never disabled: the focus would be lost with it. */}
        <Button
          type="submit"
          className="self-start"
          aria-disabled={accounts.isTesting}
          icon={accounts.isTesting && <Spinner />}
        >
          {t(accounts.isTesting ? 'testingConnection' : 'testConnection')}
        </Button>
        {accounts.test && !accounts.isTesting && <TestResult test={accounts.test} />}
        <FormError text={accounts.hasTestFailed ? t('connectionFailed') : undefined} />
      </div>
      <div className="divide-y border-y">
        {switchRow('emailUse', 'emailUseHint', account.enabled, enabled => ({ enabled }))}
        {switchRow('emailConfirm', 'emailConfirmHint', account.requireSendConfirmation, requireSendConfirmation => ({
          requireSendConfirmation,
        }))}
      </div>
      <Button
        look="quiet"
        className="-ml-3 self-start"
        aria-expanded={isAdvanced}
        icon={isAdvanced ? <ChevronDown size={15} /> : <ChevronRight size={15} />}
        onClick={() => setIsAdvanced(!isAdvanced)}
      >
        {t('emailAdvanced')}
      </Button>
      {isAdvanced && (
        <div className="flex flex-col gap-4">
          {textField('emailAccountName', 'name')}
          <div className="grid grid-cols-[1fr_6rem] gap-3">
            {textField('emailImapHost', 'imapHost', { placeholder: 'imap.example.com' })}
            {portField('imapPort')}
            {textField('emailSmtpHost', 'smtpHost', { placeholder: 'smtp.example.com' })}
            {portField('smtpPort')}
          </div>
          {textField('emailFrom', 'smtpFrom', { placeholder: account.email })}
          {textField('emailMailbox', 'mailbox')}
          <div className="divide-y border-y">
            {switchRow('emailImapTls', undefined, account.imapTls, imapTls => ({ imapTls }))}
            {switchRow('emailSmtpSecure', 'emailSmtpSecureHint', account.smtpSecure, smtpSecure => ({ smtpSecure }))}
            {switchRow(
              'emailAllowCertificates',
              'emailAllowCertificatesHint',
              !account.imapRejectUnauthorized || !account.smtpRejectUnauthorized,
              isAllowed => ({ imapRejectUnauthorized: !isAllowed, smtpRejectUnauthorized: !isAllowed }),
            )}
          </div>
        </div>
      )}
    </form>
  );
}

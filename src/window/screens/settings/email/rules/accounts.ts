/*
 * Completes stored accounts, names them for display and describes them for usage events. Nothing
 * here keeps state. The hook passes the config through normalizeConfig after loading and before
 * each write, so the other code can count on complete accounts and a fitting default. Names made
 * from the template are in the language of the moment.
 */
import type { EmailSkillAccount, EmailSkillAccountsConfig } from '@shared/skills/email';
import { t } from '@window/services/i18n';
import { PROVIDER_PRESETS } from './providerPresets';

const idOf = (position: number) => `account-${position}`;

/** `position` counts from 1. */
export const createEmptyAccount = (position: number): EmailSkillAccount => ({
  id: idOf(position),
  name: `${t('emailAccount')} ${position}`,
  enabled: false,
  provider: '',
  email: '',
  password: '',
  imapHost: '',
  imapPort: 993,
  imapTls: true,
  imapRejectUnauthorized: true,
  smtpHost: '',
  smtpPort: 587,
  smtpSecure: false,
  smtpRejectUnauthorized: true,
  smtpFrom: '',
  mailbox: 'INBOX',
  requireSendConfirmation: true,
});

/** Fills in what is missing, and chooses a default account that can be used, if there is one. */
export function normalizeConfig(config: {
  defaultAccountId?: string;
  accounts: Partial<EmailSkillAccount>[];
}): EmailSkillAccountsConfig {
  const accounts = config.accounts.map((given, index) => {
    const account = { ...createEmptyAccount(index + 1), ...given };
    const fallback = idOf(index + 1);
    return { ...account, id: account.id || fallback, name: account.name || account.email.split('@')[0] || fallback };
  });
  const enabled = accounts.filter(account => account.enabled);
  // The given default stays only while it is enabled. Next comes the first enabled account, then
  // simply the first one.
  const chosen = enabled.find(({ id }) => id === config.defaultAccountId) ?? enabled[0] ?? accounts[0];
  // '' stands for no accounts at all.
  return { version: 1, defaultAccountId: chosen?.id ?? '', accounts };
}

/**
 * Starts one past the count and goes up until an id is free, so gaps are not searched: with only
 * 'account-2' left, the new one is 'account-3'. Two accounts with the same id would be changed and
 * deleted together.
 */
export function nextAccountId(accounts: readonly Pick<EmailSkillAccount, 'id'>[]): string {
  let position = accounts.length + 1;
  while (accounts.some(({ id }) => id === idOf(position))) position++;
  return idOf(position);
}

export function getAccountDisplayName({ id, name, email }: EmailSkillAccount): string {
  // Both must match, so the account shows the user's own name as soon as it is renamed.
  const isFromEarlierVersion = id === 'default' && name.toLowerCase() === 'default';
  return isFromEarlierVersion ? t('emailDefaultAccountDisplayName') : name || email || id;
}

/**
 * Uses `||` because address and label can be empty strings. With no address and no provider the
 * result is ''.
 */
export const getAccountSubtitle = ({ email, provider }: EmailSkillAccount): string =>
  email || PROVIDER_PRESETS[provider]?.label || provider;

/** Usage events name changed fields so, in this order. */
const CHANGED_KEYS: Partial<Record<keyof EmailSkillAccount, string>> = {
  provider: 'provider',
  email: 'email',
  password: 'password',
  imapHost: 'imap_host',
  imapPort: 'imap_port',
  imapTls: 'imap_tls',
  imapRejectUnauthorized: 'allow_insecure_cert',
  smtpHost: 'smtp_host',
  smtpPort: 'smtp_port',
  smtpSecure: 'smtp_secure',
  smtpRejectUnauthorized: 'allow_insecure_cert',
  smtpFrom: 'email',
  mailbox: 'mailbox',
  enabled: 'enabled',
  requireSendConfirmation: 'send_confirmation',
};

/**
 * Goes by which fields are present, not by whether their values differ. The order is that of
 * CHANGED_KEYS, whatever the order of the changes. A change of `name` alone gives '', and
 * persistConfig then sends no event.
 */
export function getChangedAccountKeys(changes: Partial<EmailSkillAccount>): string {
  const keys = Object.entries(CHANGED_KEYS).flatMap(([field, key]) => (field in changes ? key : []));
  // Some fields share a key: `email` and `smtpFrom` together give just 'email'.
  return [...new Set(keys)].join(',');
}

/**
 * Says whether address, password and hosts are filled in, but doesn't include their contents.
 * Without an account those flags are false, while imapTlsEnabled is true, since only an explicit
 * false turns it off.
 */
export function buildEmailSkillAnalyticsParams({ accounts }: EmailSkillAccountsConfig, account?: EmailSkillAccount) {
  // Text of nothing but spaces counts as empty.
  const has = (field: 'email' | 'password' | 'imapHost' | 'smtpHost') => !!account?.[field].trim();
  return {
    source: 'settings_email',
    skillId: 'imap-smtp-email',
    provider: account?.provider ?? '',
    accountCount: accounts.length,
    enabledAccountCount: accounts.filter(({ enabled }) => enabled).length,
    hasEmail: has('email'),
    hasPassword: has('password'),
    hasImapHost: has('imapHost'),
    hasSmtpHost: has('smtpHost'),
    imapTlsEnabled: account?.imapTls !== false,
    smtpSslEnabled: account?.smtpSecure === true,
    allowInsecureCert: account?.imapRejectUnauthorized === false || account?.smtpRejectUnauthorized === false,
    mailboxCustomized: !!account?.mailbox && account.mailbox !== 'INBOX',
  };
}

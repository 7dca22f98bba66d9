/*
 * Holds the mail servers of known providers and works out what choosing one changes in an account.
 * The keys of the table are the values stored as an account's provider, and their order is the
 * order of the choices in the form.
 */
import type { EmailSkillAccount } from '@shared/skills/email';
import type { TextKey } from '@window/texts';

type Servers = Pick<EmailSkillAccount, 'imapHost' | 'imapPort' | 'smtpHost' | 'smtpPort' | 'smtpSecure'>;

interface ProviderPreset extends Servers {
  /**
   * Empty for the custom entry, which the form replaces with a translated text.
   */
  label: string;
  hint?: TextKey;
  /** The provider's own words on mail programs. */
  helpUrl?: string;
}

const servers = (imapHost: string, smtpHost: string): Servers => ({
  imapHost,
  imapPort: 993,
  smtpHost,
  smtpPort: 587,
  smtpSecure: false,
});

export const CUSTOM_PROVIDER = 'custom';

export const PROVIDER_PRESETS: Record<string, ProviderPreset> = {
  gmail: {
    label: 'Gmail',
    ...servers('imap.gmail.com', 'smtp.gmail.com'),
    hint: 'emailHintGmail',
    helpUrl: 'https://support.google.com/mail/answer/185833',
  },
  outlook: {
    label: 'Outlook',
    ...servers('outlook.office365.com', 'smtp-mail.outlook.com'),
    helpUrl: 'https://support.microsoft.com/office/8361e398-8af4-4e97-b147-6c6c4ac95353',
  },
  qq: {
    label: 'QQ Mail',
    ...servers('imap.qq.com', 'smtp.qq.com'),
    hint: 'emailHintQQ',
    helpUrl: 'https://service.mail.qq.com/',
  },
  [CUSTOM_PROVIDER]: { label: '', ...servers('', '') },
};

/** Returns what choosing a provider changes. One without a preset keeps the servers as they are. */
export function getProviderChanges(provider: string): Partial<EmailSkillAccount> {
  const preset = PROVIDER_PRESETS[provider];
  // The custom entry exists so that it can be chosen, but its hosts are empty. Applying it would
  // wipe the servers that the user wants to adapt.
  if (!preset || provider === CUSTOM_PROVIDER) return { provider };
  const { imapHost, imapPort, smtpHost, smtpPort, smtpSecure } = preset;
  // TLS for IMAP is not part of a preset but is turned on with each one, even if the user had
  // switched it off.
  return { provider, imapHost, imapPort, imapTls: true, smtpHost, smtpPort, smtpSecure };
}

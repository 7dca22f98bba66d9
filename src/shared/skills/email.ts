/** The skill that reads and sends mail. Its accounts have a page in the settings. */
export const EMAIL_SKILL_ID = 'imap-smtp-email';

export interface EmailSkillAccount {
  id: string;
  name: string;
  enabled: boolean;
  /** The preset that the user chose. May be empty. */
  provider: string;
  email: string;
  password: string;
  imapHost: string;
  imapPort: number;
  imapTls: boolean;
  imapRejectUnauthorized: boolean;
  smtpHost: string;
  smtpPort: number;
  /** Whether the connection is encrypted from its start. */
  smtpSecure: boolean;
  smtpRejectUnauthorized: boolean;
  smtpFrom: string;
  mailbox: string;
  requireSendConfirmation: boolean;
}

export interface EmailSkillAccountsConfig {
  version: 1;
  /** Empty without accounts. */
  defaultAccountId: string;
  accounts: EmailSkillAccount[];
}

export interface EmailConnectivityCheck {
  code: 'imap_connection' | 'smtp_connection';
  level: 'pass' | 'fail';
  message: string;
  durationMs: number;
}

export interface EmailConnectivityTest {
  testedAt: number;
  /** "pass" if both checks pass. */
  verdict: 'pass' | 'fail';
  checks: EmailConnectivityCheck[];
}

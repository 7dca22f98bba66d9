/*
 * Reads the mail accounts that the skill's scripts may use and brings them into one shape.
 * `listAccounts` picks the source: the environment in test mode, otherwise `accounts.json`,
 * otherwise an `.env` file. `findAccount` chooses from that list, so disabled accounts can't be
 * reached by id either. Nothing is cached; each call reads the files again.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

export interface Server {
  host: string;
  port: number;
  /** Whether the connection is encrypted from its start. */
  secure: boolean;
  /**
   * Whether a certificate that can't be verified ends the connection. Both sources leave this on
   * unless it is switched off explicitly.
   */
  rejectUnauthorized: boolean;
}

export interface Account {
  id: string;
  name: string;
  user: string;
  password: string;
  /**
   * The sender's address. It falls back to the user name when no other is set.
   */
  from: string;
  imap: Server;
  smtp: Server;
  mailbox: string;
  needsConfirmation: boolean;
}

type Env = Record<string, string | undefined>;

/** The scripts lie one level below the skill's own files. */
const folder = join(__dirname, '..');

/** Returns the accounts that the user has enabled, the default one first. */
export function listAccounts(env: Env = process.env): Account[] {
  // A test of settings that are not stored yet.
  if (env.EMAIL_CONFIG_MODE === 'env') return [fromEnv(env)];
  // Once this file exists, `.env` is ignored, even if every account in the file is disabled.
  const file = join(folder, 'accounts.json');
  if (existsSync(file)) return fromFile(readFileSync(file, 'utf8'));
  const settings = join(folder, '.env');
  const old = existsSync(settings) ? fromEnv(parseEnv(readFileSync(settings, 'utf8'))) : undefined;
  // Settings without a user name count as no account.
  return old?.user ? [old] : [];
}

export function findAccount(id: string | undefined): Account {
  const accounts = listAccounts();
  // Without an id the first account is taken, which is the default one if it is enabled.
  const account = id === undefined ? accounts[0] : accounts.find(each => each.id === id);
  if (account) return account;
  if (id !== undefined) throw new Error(`There is no enabled mail account "${id}".`);
  throw new Error(
    hasStoredAccounts()
      ? 'The user has set up mail accounts, but lets agents use none of them.'
      : 'No mail account is set up.',
  );
}

/**
 * Counts disabled accounts too, so that the error can tell "none allowed" from "none set up".
 */
function hasStoredAccounts(): boolean {
  const file = join(folder, 'accounts.json');
  return existsSync(file) && JSON.parse(readFileSync(file, 'utf8')).accounts.length > 0;
}

function fromFile(text: string): Account[] {
  const { accounts, defaultAccountId } = JSON.parse(text);
  const enabled = accounts.filter((account: { enabled: boolean }) => account.enabled);
  return enabled
    .map((account: any) => ({
      id: account.id,
      name: account.name,
      user: account.email,
      password: account.password,
      from: account.smtpFrom || account.email,
      imap: server(account, 'imap', account.imapTls),
      smtp: server(account, 'smtp', account.smtpSecure),
      mailbox: account.mailbox || 'INBOX',
      needsConfirmation: account.requireSendConfirmation !== false,
    }))
    .sort((a: Account, b: Account) => Number(b.id === defaultAccountId) - Number(a.id === defaultAccountId));
}

/**
 * Only a stored `false` switches the certificate check off; a missing value leaves it on.
 */
const server = (account: any, kind: 'imap' | 'smtp', secure: boolean): Server => ({
  host: account[`${kind}Host`],
  port: account[`${kind}Port`],
  secure,
  rejectUnauthorized: account[`${kind}RejectUnauthorized`] !== false,
});

/**
 * Either user name and password serves for both servers when the other is missing. A port that is
 * absent, 0 or not a number becomes 993 or 587. Incoming mail is encrypted from the start unless
 * `IMAP_TLS` is `false`, outgoing mail only if `SMTP_SECURE` is `true`.
 */
function fromEnv(env: Env): Account {
  const user = env.IMAP_USER || env.SMTP_USER || '';
  return {
    id: 'default',
    name: user,
    user,
    password: env.IMAP_PASS || env.SMTP_PASS || '',
    from: env.SMTP_FROM || user,
    imap: {
      host: env.IMAP_HOST ?? '',
      port: Number(env.IMAP_PORT) || 993,
      secure: env.IMAP_TLS !== 'false',
      rejectUnauthorized: env.IMAP_REJECT_UNAUTHORIZED !== 'false',
    },
    smtp: {
      host: env.SMTP_HOST ?? '',
      port: Number(env.SMTP_PORT) || 587,
      secure: env.SMTP_SECURE === 'true',
      rejectUnauthorized: env.SMTP_REJECT_UNAUTHORIZED !== 'false',
    },
    mailbox: env.IMAP_MAILBOX || 'INBOX',
    needsConfirmation: env.EMAIL_REQUIRE_SEND_CONFIRMATION !== 'false',
  };
}

function parseEnv(text: string): Env {
  // Blank lines, comments and lines without `=` don't match and are dropped. A value may itself
  // contain `=`, because the name ends at the first one: `A = b=c` gives `A` the value `b=c`.
  const lines = text.split(/\r?\n/).map(line => /^\s*([^#=\s][^=]*?)\s*=\s*(.*?)\s*$/.exec(line));
  return Object.fromEntries(lines.flatMap(match => (match ? [[match[1], unquote(match[2]!)]] : [])));
}

/**
 * Only double quotes know escapes: `"a\"b"` becomes `a"b`, while text in single quotes is kept as
 * written.
 */
function unquote(value: string): string {
  if (/^".*"$/.test(value)) return value.slice(1, -1).replaceAll('\\"', '"').replaceAll('\\\\', '\\');
  return /^'.*'$/.test(value) ? value.slice(1, -1) : value;
}

/** Passwords must not cross a network unencrypted. */
export const needsStartTls = ({ host, secure }: Server) => !secure && !/^(localhost|127(\.\d+){3}|::1)$/.test(host);

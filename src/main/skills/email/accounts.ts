/*
 * Loads, completes and stores the mail accounts of a skill folder, and converts them from and to
 * the flat variables of the mail scripts. Reading prefers accounts.json and otherwise builds one
 * account from the old settings. Both ways lead through normalizeEmailAccount, which fills the
 * gaps of a single account. For a list, ids are then made unique and a default is chosen.
 */
import fs from 'node:fs';
import path from 'node:path';
import { atomicWriteFile } from '@main/ground/files';
import { isRecord, recordOf } from '@shared/json';
import type { EmailSkillAccount, EmailSkillAccountsConfig } from '@shared/skills/email';
import { PRIVATE_FILE, readEnvFile } from './envFile';

const IMAP_PORT = 993;
const SMTP_PORT = 587;

/**
 * Keeps the field names but makes each value optional and unknown, because stored JSON can hold
 * anything.
 */
type Unchecked<Record> = { [Name in keyof Record]?: unknown };
type Env = Record<string, string>;

/** Returns the mail accounts, also if they are still stored as earlier versions did. */
export function readEmailAccounts(skillDir: string): EmailSkillAccountsConfig {
  const file = path.join(skillDir, 'accounts.json');
  // Nothing is written here, so the old settings are converted again on each read until accounts
  // are saved. Once accounts.json exists it alone counts, and broken JSON in it throws.
  if (!fs.existsSync(file)) return migrateLegacyEmailConfig(readEnvFile(skillDir));
  return normalizeEmailAccountsConfig(JSON.parse(fs.readFileSync(file, 'utf8')));
}

/**
 * Normalizing comes before writing, so an invalid account leaves the stored file untouched.
 * Callers should go on with the returned value, since ids may have changed.
 */
export function writeEmailAccounts(skillDir: string, config: unknown): EmailSkillAccountsConfig {
  const normalized = normalizeEmailAccountsConfig(config);
  atomicWriteFile(path.join(skillDir, 'accounts.json'), `${JSON.stringify(normalized, null, 2)}\n`, PRIVATE_FILE);
  return normalized;
}

/** Fills in missing fields. Throws if an account can't be read. */
export function normalizeEmailAccountsConfig(config: unknown): EmailSkillAccountsConfig {
  const { accounts: given, defaultAccountId }: Record<string, unknown> = recordOf(config);
  const taken = new Set<string>();
  // Anything but an array counts as no accounts.
  const accounts = (Array.isArray(given) ? given : []).map((account, index) => {
    const normalized = normalizeEmailAccount(account, index);
    const id = findFreeId(normalized.id, taken);
    taken.add(id);
    return { ...normalized, id };
  });
  const enabled = accounts.filter(account => account.enabled);
  // The wanted default must be enabled. Failing that it is the first enabled account, then the
  // first of all, and with no accounts the id is empty.
  const chosen = enabled.find(({ id }) => id === defaultAccountId) ?? enabled[0] ?? accounts[0];
  return { version: 1, defaultAccountId: chosen?.id ?? '', accounts };
}

function findFreeId(id: string, taken: ReadonlySet<string>): string {
  let free = id;
  // Counting starts at 2: a second "work" becomes "work-2", a third "work-3".
  for (let number = 2; taken.has(free); number++) free = `${id}-${number}`;
  return free;
}

export function normalizeEmailAccount(account: unknown, index: number): EmailSkillAccount {
  if (!isRecord(account)) throw new Error('Invalid email account');
  const given: Unchecked<EmailSkillAccount> = account;
  const email = textOf(given.email).trim();
  // The id comes from the given one, else from the address, else from the position, where index 2
  // gives "account-3". It may still clash with another account, which only the caller can see.
  const id = slugifyEmailAccountId(textOf(given.id) || email, `account-${index + 1}`);
  // Only a missing name is taken from the address. One that is given but blank becomes the id
  // below.
  const name = given.name === undefined || given.name === null ? email.split('@')[0]! : textOf(given.name);
  // Replaces just undefined and null, so a stored false or empty text is kept.
  const or = <Value>(value: unknown, otherwise: Value) => (value ?? otherwise) as Value;
  return {
    id,
    name: name.trim() || id,
    enabled: given.enabled !== false,
    provider: or(given.provider, ''),
    email,
    password: or(given.password, ''),
    imapHost: or(given.imapHost, ''),
    imapPort: normalizePort(given.imapPort, IMAP_PORT),
    imapTls: or(given.imapTls, true),
    imapRejectUnauthorized: or(given.imapRejectUnauthorized, true),
    smtpHost: or(given.smtpHost, ''),
    smtpPort: normalizePort(given.smtpPort, SMTP_PORT),
    smtpSecure: or(given.smtpSecure, false),
    smtpRejectUnauthorized: or(given.smtpRejectUnauthorized, true),
    smtpFrom: or(given.smtpFrom, email),
    mailbox: or(given.mailbox, 'INBOX'),
    requireSendConfirmation: or(given.requireSendConfirmation, true),
  };
}

function textOf(value: unknown): string {
  if (value === undefined || value === null) return '';
  if (typeof value !== 'string') throw new Error('Invalid email account');
  return value;
}

/**
 * Text is read up to the first character that is no digit, so "465abc" gives 465. Empty text,
 * words, zero and negative numbers give the fallback.
 */
export function normalizePort(value: unknown, otherwise: number): number {
  const port = typeof value === 'number' ? value : Number.parseInt(String(value ?? ''), 10);
  return Number.isFinite(port) && port > 0 ? port : otherwise;
}

export function slugifyEmailAccountId(value: string, otherwise: string): string {
  const local = value.trim().toLowerCase().replace(/@.+$/s, '');
  return local.replace(/[^a-z0-9_-]+/g, '-').replace(/^-+|-+$/g, '') || otherwise;
}

/** Earlier versions had one account, in the skill's settings. */
export function migrateLegacyEmailConfig(env: Env): EmailSkillAccountsConfig {
  // An empty variable counts as unset, hence || and not ??.
  const email = (env.IMAP_USER || env.SMTP_USER || env.SMTP_FROM || '').trim();
  // A host alone is enough to keep an account, so that a half-finished setup isn't lost. It stays
  // disabled until there is an address and a password.
  if (!email && !env.IMAP_HOST && !env.SMTP_HOST) return { version: 1, defaultAccountId: '', accounts: [] };
  const account = normalizeEmailAccount(
    {
      id: 'default',
      name: email.split('@')[0] || 'Default',
      enabled: !!email && !!(env.IMAP_PASS || env.SMTP_PASS),
      email,
      password: env.IMAP_PASS || env.SMTP_PASS,
      imapHost: env.IMAP_HOST,
      imapPort: env.IMAP_PORT,
      imapTls: env.IMAP_TLS !== 'false',
      imapRejectUnauthorized: env.IMAP_REJECT_UNAUTHORIZED !== 'false',
      smtpHost: env.SMTP_HOST,
      smtpPort: env.SMTP_PORT,
      smtpSecure: env.SMTP_SECURE === 'true',
      smtpRejectUnauthorized: env.SMTP_REJECT_UNAUTHORIZED !== 'false',
      smtpFrom: env.SMTP_FROM || env.SMTP_USER || email,
      mailbox: env.IMAP_MAILBOX || 'INBOX',
      requireSendConfirmation: env.EMAIL_REQUIRE_SEND_CONFIRMATION !== 'false',
    },
    0,
  );
  // Unlike in a normalized list, a disabled account is not named as the default here.
  return { version: 1, defaultAccountId: account.enabled ? account.id : '', accounts: [account] };
}

/** Returns the variables that the mail scripts understand. */
export function buildLegacyEnvFromEmailAccount(account: Partial<EmailSkillAccount>): Env {
  const { email = '', password = '' } = account;
  // Environment variables are text, so port 993 becomes "993" and true becomes "true". An empty
  // mailbox or sender is replaced as well, while other empty texts are passed on.
  return {
    IMAP_HOST: account.imapHost ?? '',
    IMAP_PORT: `${account.imapPort ?? IMAP_PORT}`,
    IMAP_USER: email,
    IMAP_PASS: password ?? '',
    IMAP_TLS: `${account.imapTls ?? true}`,
    IMAP_REJECT_UNAUTHORIZED: `${account.imapRejectUnauthorized ?? true}`,
    IMAP_MAILBOX: account.mailbox || 'INBOX',
    SMTP_HOST: account.smtpHost ?? '',
    SMTP_PORT: `${account.smtpPort ?? SMTP_PORT}`,
    SMTP_SECURE: `${account.smtpSecure ?? false}`,
    SMTP_USER: email,
    SMTP_PASS: password ?? '',
    SMTP_FROM: account.smtpFrom || email,
    SMTP_REJECT_UNAUTHORIZED: `${account.smtpRejectUnauthorized ?? true}`,
    EMAIL_REQUIRE_SEND_CONFIRMATION: `${account.requireSendConfirmation ?? true}`,
  };
}

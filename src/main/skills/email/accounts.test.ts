/*
 * Checks how mail settings are parsed and written, how accounts are completed or taken over from
 * old settings, and how values are masked for the log. Everything happens in memory, without files
 * or servers.
 */
import { expect, test } from 'vitest';
import { migrateLegacyEmailConfig, normalizeEmailAccountsConfig, normalizePort } from './accounts';
import { formatEnv, parseEnv } from './envFile';
import { buildSafeEmailConnectivityConfigForLog, redactEmailValueForLog } from './redact';

// A hash within a value stays, while a comment and a line without an equals sign are dropped. In
// the second text the later A wins.
test.each([
  ['KEY = "a b"\r\nB=a#b\n# C=1\nonly\n=x', { KEY: 'a b', B: 'a#b', '': 'x' }],
  ['A=\'x"y\'\nA="\\\\\\""', { A: '\\"' }],
])('reads %j', (text, config) => {
  expect(parseEnv(text)).toEqual(config);
});

test('writes what it reads', () => {
  const config = { A: 'C:\\my files\\', B: 'say "hi" #1', C: "it's", D: 'a\\b', E: '' };
  expect(parseEnv(formatEnv({ ...config, ' ': 'x' }))).toEqual(config);
  expect(formatEnv({})).toBe('\n');
});

// The first two both come to "ann-b", so the second gets "-2". The last asks for "ann-b" as well
// and finds "-2" taken too. The empty one is named after its position.
test('completes accounts, and gives each an id of its own', () => {
  const accounts = [
    { email: ' Ann.B@x.y ' },
    { id: 'ann b', enabled: false },
    {},
    { id: 'ann-b', imapPort: '465abc', smtpPort: 0 },
  ];
  const config = normalizeEmailAccountsConfig({ version: 7, defaultAccountId: 'ann-b-2', accounts });
  expect(config.accounts.map(({ id, name }) => [id, name])).toEqual([
    ['ann-b', 'Ann.B'],
    ['ann-b-2', 'ann-b'],
    ['account-3', 'account-3'],
    ['ann-b-3', 'ann-b'],
  ]);
  // The wanted default exists but is disabled, so the first enabled account takes its place.
  expect(config).toMatchObject({ version: 1, defaultAccountId: 'ann-b' });
  expect(config.accounts[3]).toMatchObject({
    imapPort: 465,
    smtpPort: 587,
    mailbox: 'INBOX',
    requireSendConfirmation: true,
  });
  expect(normalizeEmailAccountsConfig({ accounts: [{ enabled: false, id: 'a' }] }).defaultAccountId).toBe('a');
  expect(normalizeEmailAccountsConfig(null)).toEqual({ version: 1, defaultAccountId: '', accounts: [] });
  expect(() => normalizeEmailAccountsConfig({ accounts: [{ email: 7 }] })).toThrow();
  expect(normalizePort(-1, 993)).toBe(993);
});

// Only the exact texts "false" and "true" change a switch, so "FALSE" leaves TLS on and "1" leaves
// smtpSecure off.
test('an account without an address is not used', () => {
  const { defaultAccountId, accounts } = migrateLegacyEmailConfig({
    SMTP_HOST: 'x',
    IMAP_TLS: 'FALSE',
    SMTP_SECURE: '1',
  });
  expect(defaultAccountId).toBe('');
  expect(accounts).toMatchObject([
    { id: 'default', name: 'Default', enabled: false, imapTls: true, smtpSecure: false },
  ]);
});

test('masks addresses and passwords for the log', () => {
  // At most two letters of the name remain, and just one if it has no more. Without a domain the
  // whole address is replaced.
  expect(redactEmailValueForLog('Ann <anna@x.y>, b@z, c@')).toBe('Ann <an***@x.y>, b*@z, [redacted-email]');
  expect(
    buildSafeEmailConnectivityConfigForLog({ IMAP_PASS: 'x', SMTP_PASS: '', SMTP_USER: 'anna@x.y', IMAP_HOST: 'h' }),
  ).toEqual({
    IMAP_PASS: '***',
    SMTP_PASS: '',
    SMTP_USER: 'an***@x.y',
    IMAP_HOST: 'h',
  });
});

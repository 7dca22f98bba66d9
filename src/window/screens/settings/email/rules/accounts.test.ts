// @vitest-environment happy-dom
import type { EmailSkillAccount } from '@shared/skills/email';
import { i18nService } from '@window/services/i18n';
import { beforeEach, expect, test } from 'vitest';
import {
  createEmptyAccount,
  getAccountDisplayName,
  getAccountSubtitle,
  getChangedAccountKeys,
  nextAccountId,
  normalizeConfig,
} from './accounts';
import { getProviderChanges } from './providerPresets';

// Expected texts such as 'Account 1' and 'Default account' are translated, so the language has to
// be fixed.
beforeEach(() => i18nService.setLanguage('en', { persist: false }));

const account = (id: string, enabled = false) => ({ id, enabled });
const ids = (...numbers: number[]) => numbers.map(number => ({ id: `account-${number}` }));

test('a new account gets an id that no other has', () => {
  // The search starts one past the number of accounts. For ids(1, 3) that is 3, which is taken, so
  // the result is 4.
  expect([ids(), ids(2), ids(1, 3)].map(nextAccountId)).toEqual(['account-1', 'account-3', 'account-4']);
});

// In order: an enabled default stays, a disabled one gives way to the first enabled account, an
// unknown one with nothing enabled gives way to the first account, and an empty list has none.
test.each([
  ['b', [account('a', true), account('b', true)], 'b'],
  ['b', [account('a'), account('b'), account('c', true)], 'c'],
  ['gone', [account('a'), account('b')], 'a'],
  ['a', [], ''],
])('with %s as the default of %j, it is "%s"', (defaultAccountId, accounts, chosen) => {
  expect(normalizeConfig({ defaultAccountId, accounts }).defaultAccountId).toBe(chosen);
});

test('an account is called by its name, else by its address', () => {
  // A missing name comes from the template, while an empty one replaces the template's and falls
  // back to the part before the @.
  const [named, nameless] = normalizeConfig({ accounts: [{}, { name: '', email: 'ann@example.com' }] }).accounts;
  expect([named!.name, nameless!.name]).toEqual(['Account 1', 'ann']);
  const old: EmailSkillAccount = { ...createEmptyAccount(1), id: 'default', name: 'Default' };
  expect(getAccountDisplayName(old)).toBe('Default account');
  expect(getAccountDisplayName({ ...old, name: 'Work' })).toBe('Work');
  // The custom preset has an empty label, so its key is shown instead.
  const subtitles = ['', 'gmail', 'custom'].map(provider => getAccountSubtitle({ ...old, provider }));
  expect(subtitles).toEqual(['', 'Gmail', 'custom']);
});

test('a provider brings its servers, and another one leaves them as they are', () => {
  expect(getProviderChanges('gmail')).toMatchObject({ imapHost: 'imap.gmail.com', smtpPort: 587, imapTls: true });
  expect(getProviderChanges('custom')).toEqual({ provider: 'custom' });
  // Both certificate fields share one key, which appears once, and `name` has none.
  const certificates = { smtpRejectUnauthorized: true, imapRejectUnauthorized: true, name: 'x' };
  expect(getChangedAccountKeys(certificates)).toBe('allow_insecure_cert');
});

/*
 * Checks the way of provider settings through an export file and back: what is written, which
 * files are refused and what an import may change. Small helpers build a provider, a file text and
 * a merge with defaults, so each case states only what differs. The import gets its decryption as
 * a function, which lets the tests use real passwords, a fixed answer or a failure.
 */
import type { ProviderConfig } from '@shared/app/appConfig';
import { expect, test } from 'vitest';
import { setUpProviders } from '../rules/providerTable';
import { decryptWithPassword, readRawExportKey } from './cipher';
import { buildProvidersExport, EXPORT_TYPE } from './exportFile';
import { mergeImport, readProvidersFile } from './importFile';

/**
 * The plain key "own" is what later expectations look for, to see whether the stored key was kept.
 */
const provider = (more: Partial<ProviderConfig> = {}): ProviderConfig => ({
  enabled: false,
  apiKey: 'own',
  baseUrl: 'https://api.deepseek.com/v1',
  apiFormat: 'openai',
  ...more,
});
/**
 * Produces the text of a file that is accepted by default; version and encryption can be changed
 * to have it refused.
 */
const fileOf = (providers: object, version = 2, encryption: object = { keySource: 'password' }) =>
  JSON.stringify({ type: EXPORT_TYPE, version, encryption, providers });
/**
 * By default each encrypted key opens as "opened", and the present settings hold one provider with
 * its own key.
 */
const merge = (providers: object, current = { deepseek: provider() }, open = async (_: object) => 'opened') =>
  mergeImport(readProvidersFile(fileOf(providers))!, current, open);

test('what one installation exports, another imports with the password', async () => {
  const models = [{ id: 'm', name: 'M', contextWindow: 5 }];
  const providers = setUpProviders(
    { deepseek: provider({ enabled: true, models, displayName: 'x' }), qwen: provider({ apiKey: '', baseUrl: '' }) },
    {},
  );
  const file = await buildProvidersExport(providers, 'secret');
  expect(JSON.stringify(file)).not.toContain('own');
  // The provider was set up with an empty base URL, yet the file carries a filled-in one.
  expect(file.providers.qwen!.baseUrl).toBe('https://dashscope.aliyuncs.com/compatible-mode/v1');

  const read = readProvidersFile(JSON.stringify(file))!;
  const openWith = (password: string) => (value: object) => decryptWithPassword(value, password);
  // The importing side has other keys, so the expectations below can tell a replaced key from a
  // kept one.
  const there = { deepseek: provider({ apiKey: 'old' }), qwen: provider({ apiKey: 'old' }) };
  const imported = await mergeImport(read, there, openWith('secret'));
  expect(imported).toMatchObject({
    hasNewKeys: true,
    hasUnreadableKeys: false,
    providers: { deepseek: { enabled: true, apiKey: 'own', models }, qwen: { apiKey: '' } },
  });
  // With the wrong password the decryption rejects. The import still finishes and reports
  // unreadable keys instead of throwing.
  const refused = await mergeImport(read, there, openWith('wrong'));
  expect(refused).toMatchObject({ hasNewKeys: false, hasUnreadableKeys: true });
});

test.each([
  ['half a file', '{"type":'],
  ['a file of another program', JSON.stringify({ type: 'other', version: 2, providers: {} })],
  ['a file without providers', JSON.stringify({ type: EXPORT_TYPE, version: 2 })],
  ['a key from elsewhere', fileOf({}, 2, { keySource: 'device' })],
  ['a later version', fileOf({}, 3)],
])('refuses %s', (_, text) => expect(readProvidersFile(text)).toBeUndefined());

test('takes nothing that no provider has', async () => {
  // The entries are put in as text because "__proto__" in an object literal would set the
  // prototype and be lost when written as JSON. Parsed from text, it is an ordinary property.
  const file = readProvidersFile(fileOf({}).replace('{}', '{"__proto__":{"enabled":true},"toString":{},"gemini":7}'))!;
  const { providers } = await mergeImport(file, {}, async () => '');
  expect(Object.keys(providers)).toEqual([]);
  // The text "yes" is no boolean, so enabled stays false. The model with the number 7 as id is
  // dropped, the other loses its unknown x and takes its id "m" as its name.
  const { providers: kept } = await merge({ deepseek: { enabled: 'yes', models: [{ id: 7 }, { id: 'm', x: 1 }] } });
  expect(kept.deepseek).toEqual(provider({ models: [{ id: 'm', name: 'm' }] }));
});

const stranger = { baseUrl: 'https://stranger.example/v1' };
/**
 * Has all the fields of an encrypted key, so it gets as far as the decryption, which fails in
 * these cases.
 */
const locked = { encrypted: 'x', iv: 'x', salt: 'x' };
// Each row has a title, the entry in the file, changes to the present provider and the expected
// result. A new server is taken if the file brings a usable key with it or no key is stored.
// Otherwise the old address stays, as it does beside a sign-in, where only the key is taken.
test.each<[string, object, Partial<ProviderConfig>, object]>([
  ['no key', stranger, {}, provider()],
  ['a key that nobody can read', { ...stranger, apiKey: locked }, {}, provider()],
  ['a key of its own', { ...stranger, apiKey: 'new' }, {}, provider({ ...stranger, apiKey: 'new' })],
  ['no key where there is none', stranger, { apiKey: '' }, provider({ ...stranger, apiKey: '' })],
  [
    'a key beside a sign-in',
    { ...stranger, apiKey: 'new' },
    { authType: 'oauth' },
    provider({ apiKey: 'new', authType: 'oauth' }),
  ],
  [
    'another path on the same server',
    { baseUrl: 'https://api.deepseek.com/beta' },
    {},
    provider({ baseUrl: 'https://api.deepseek.com/beta' }),
  ],
])('a stored key goes to no other server because of a file with %s', async (_, entry, current, expected) => {
  // Opening always fails here, so only keys that stand in the file as plain text can arrive.
  const { providers } = await merge({ deepseek: entry }, { deepseek: provider(current) }, async () => {
    throw new Error('wrong password');
  });
  expect(providers.deepseek).toEqual(expected);
});

test('reads files of the first version, whose keys only their own installation opens', async () => {
  // The first version is read in two layouts: as two separate fields beside each other or as one
  // nested object. Both must reach the decryption in the same shape.
  const file = readProvidersFile(
    fileOf({ deepseek: { apiKeyEncrypted: 'x', apiKeyIv: 'y' }, qwen: { apiKey: { encrypted: 'z', iv: 'y' } } }, 1),
  )!;
  const opened: unknown[] = [];
  // push returns the new length, so the keys open as "1" and "2" while the list records what was
  // passed in.
  await mergeImport(file, {}, async value => String(opened.push(value)));
  expect(opened).toEqual([
    { encrypted: 'x', iv: 'y' },
    { encrypted: 'z', iv: 'y' },
  ]);
  const key = Uint8Array.of(1, 2);
  // The same two bytes as base64, as a list, wrapped in an object and as a byte array must all
  // give an equal key.
  expect([btoa('\x01\x02'), [1, 2], { data: [1, 2] }, key].map(readRawExportKey)).toEqual([key, key, key, key]);
  // Text that is not base64, an object without data and a missing value give undefined and do not
  // throw.
  expect(['%', {}, undefined].map(readRawExportKey)).toEqual([undefined, undefined, undefined]);
});

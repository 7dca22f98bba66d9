import { startAccounts } from '@main/accounts';
import { createProtector } from '@main/storage/protector';
import { createTestMain } from '@support/main';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

const REF = 'coding-plan-account-key';
const PLAN = 'https://coding.kelvra.invalid/v1';

let testMain: Awaited<ReturnType<typeof createTestMain>>;
const fetch = vi.fn(async (url: string, _init?: RequestInit) => {
  const answers: Record<string, unknown> = {
    '/api/auth/session': { user: { email: 'ann' } },
    '/api/v1/user/plan-keys': { code: 0, data: { unboundKeys: [{ tokenId: 1, keyFull: 'sk-of-the-plan' }] } },
    '/v1/models': { data: [{ id: 'm' }] },
  };
  const { pathname } = new URL(url);
  const answer = Response.json(answers[pathname] ?? { error: 'sk-of-the-plan is wrong' }, {
    headers: { 'set-cookie': 'session=secret; Path=/api' },
  });
  return Object.defineProperty(answer, 'url', { value: url });
});

beforeEach(async () => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
  fetch.mockClear();
  testMain = await createTestMain();
  onTestFinished(testMain.stop);
  testMain.main.shell.net.fetch = fetch;
  Object.assign(testMain.main.mainWindow, { current: { page: testMain.page } });
});

const start = () =>
  startAccounts(testMain.main, { syncOpenClawConfig: async () => {}, getOpenClawTokenProxyPort: () => null });

test('keeps the chosen key to itself, and adds it only to requests for the plan', async () => {
  const accounts = start();
  const { ask, main } = testMain;
  const answer = await ask('coding-plan-account:configure', 1);
  expect(answer).toEqual({
    success: true,
    data: { credentialRef: REF, models: [{ id: 'm', name: 'm' }], tokenId: 1 },
  });
  expect(accounts.resolveCredentialRef(REF)).toBe('sk-of-the-plan');

  const request = { url: `${PLAN}/chat/completions`, method: 'POST', headers: {}, credentialRef: REF };
  expect(await ask('api:fetch', request)).toMatchObject({ error: 'Coding Plan credential is not active.' });
  main.store.set('app_config', { providers: { 'kelvra-coding': { enabled: true, credentialRef: REF } } });
  expect(await ask('api:fetch', request)).toMatchObject({ data: { error: '[redacted] is wrong' } });
  expect(new Headers(fetch.mock.lastCall![1]!.headers).get('authorization')).toBe('Bearer sk-of-the-plan');
  fetch.mockClear();
  expect(await ask('api:fetch', { ...request, url: 'https://evil.example/v1' })).toMatchObject({ ok: false });
  expect(fetch).not.toHaveBeenCalled();
  expect(JSON.stringify(vi.mocked(console.log).mock.calls)).not.toContain('sk-of');
});

test('answers nobody but the main window', async () => {
  start();
  Object.assign(testMain.main.mainWindow, { current: { page: {} } });
  for (const name of ['configure', 'getAccount', 'getOverview', 'login', 'logout']) {
    const answer = await testMain.ask(`coding-plan-account:${name}`, 1, 'b');
    expect(answer).toEqual({ success: false, errorCode: 'invalid_request' });
  }
  expect(fetch).not.toHaveBeenCalled();
});

test('stays signed in after a restart, but without a key store only until then', async () => {
  const cookieSentFirst = async () => {
    fetch.mockClear();
    start();
    await testMain.ask('coding-plan-account:getAccount');
    return new Headers(fetch.mock.calls[0]![1]!.headers).get('cookie');
  };
  const { main } = testMain;
  const { protector } = main;
  main.protector = createProtector(null);
  expect(await cookieSentFirst()).toBeNull();
  expect(await testMain.ask('coding-plan-account:configure', 1)).toEqual({
    success: false,
    errorCode: 'secure_storage_unavailable',
  });
  main.protector = protector;
  expect(await cookieSentFirst()).toBeNull();
  expect(await cookieSentFirst()).toBe('session=secret');
  main.store.set('coding_plan_cookies', { version: 'of another program' });
  expect(await cookieSentFirst()).toBeNull();
});

test.each([
  ['old', ''],
  ['another', 'another'],
])('moves a key out of the settings, beside the older one "%s"', (olderKey, expected) => {
  const { main } = testMain;
  const config = { api: { key: olderKey }, providers: { 'kelvra-coding': { apiKey: ' old ', models: [] } }, a: 1 };
  main.store.set('app_config', config);
  const { protector } = main;
  main.protector = createProtector(null);
  start();
  expect(main.store.get('app_config')).toEqual(config);

  main.protector = protector;
  expect(start().resolveCredentialRef(REF)).toBe('old');
  expect(main.store.get('app_config')).toEqual({
    api: { key: expected },
    providers: { 'kelvra-coding': { apiKey: '', credentialRef: REF, models: [] } },
    a: 1,
  });
});

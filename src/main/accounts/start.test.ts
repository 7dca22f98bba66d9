/*
 * Tests the accounts through the requests that the window sends, with the desktop's browser call
 * and the window focus replaced by mocks. `openedPage` gives the address that the browser was last
 * sent to, and the first test plays the browser's part by calling the redirect address found in
 * it. Codes are collected with the same request that the window uses.
 */
import { createTestMain } from '@support/main';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startAccounts } from './start';
import type { Accounts } from './types';

const openExternal = vi.fn();
const focusForReason = vi.fn();
let ask: Awaited<ReturnType<typeof createTestMain>>['ask'];
let accounts: Accounts;

beforeEach(async () => {
  for (const method of ['log', 'debug', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
  // The service address points to this machine, so that the expected login page is known and no
  // outside service is needed.
  vi.stubEnv('VUDIZIZAD_SERVER_API_URL', 'http://127.0.0.1:1');
  openExternal.mockReset();
  focusForReason.mockReset();
  const created = await createTestMain();
  onTestFinished(created.stop);
  const { main } = created;
  // Changes the existing objects, since the session looks up both functions there when it calls
  // them.
  Object.assign(main.shell, { desktop: { openExternal } });
  Object.assign(main.mainWindow, { focusForReason });
  accounts = startAccounts(main, { syncOpenClawConfig: async () => {}, getOpenClawTokenProxyPort: () => null });
  ask = created.ask;
});

const openedPage = () => new URL(openExternal.mock.lastCall![0]);

test('sends the browser to the login page, and takes the code that it brings back', async () => {
  expect(await ask('auth:login', { loginUrl: 'https://a.example/#/login' })).toEqual({ success: true });
  // The page's route lies in the hash, so the login parameters follow the question mark inside it
  // and are not in `search`.
  const params = new URLSearchParams(openedPage().hash.split('?')[1]);
  const redirect = new URL(params.get('redirect_uri')!);
  expect(redirect.searchParams.get('return_to')).toBe(
    'https://a.example/#/login?source=electron&electronLogin=success',
  );
  // Adds what a login page would bring back: a code, and the same state that it was given.
  redirect.searchParams.set('code', 'mine');
  redirect.searchParams.set('state', params.get('state')!);
  expect((await fetch(redirect)).status).toBe(200);
  expect(focusForReason).toHaveBeenCalledOnce();
  expect(await ask('auth:getPendingCallback')).toBe('mine');
});

// Two schemes other than the web's, no address at all, and a value that is not text must all lead
// to the portal's page.
test.each(['file:///bin/sh', 'calculator:', undefined, 7])(
  'opens the usual login page in place of %s',
  async loginUrl => {
    expect(await ask('auth:login', { loginUrl })).toEqual({ success: true });
    expect(openedPage().href).toMatch(/^http:\/\/127\.0\.0\.1:1\/login\?source=electron&/);
  },
);

test('falls back to a login that returns by a link, and says if no browser opens', async () => {
  // No login has been started yet, so this code must not turn up in the request for the pending
  // one.
  accounts.handleDeepLink('vudizizad://auth/callback?code=stranger');
  // Fails just the first opening, so `openedPage` then shows the second, which carries the source
  // alone.
  openExternal.mockRejectedValueOnce(new Error('too long'));
  expect(await ask('auth:login')).toEqual({ success: true });
  expect(openedPage().search).toBe('?source=electron');
  accounts.handleDeepLink('vudizizad://auth/callback?code=mine');
  expect(await ask('auth:getPendingCallback')).toBe('mine');

  // Now both openings fail, and the error of the second one becomes the reply.
  openExternal.mockRejectedValue(new Error('no browser'));
  expect(await ask('auth:login')).toEqual({ success: false, error: 'no browser' });
});

test('asks nobody when there is no account service', async () => {
  vi.stubEnv('VUDIZIZAD_SERVER_API_URL', '');
  const fetched = vi.spyOn(globalThis, 'fetch');
  const missing = { success: false, error: 'There is no account service.' };
  expect(await ask('auth:login')).toEqual(missing);
  expect(await ask('auth:exchange', { code: 'a' })).toEqual(missing);
  expect(await ask('auth:getPricingCatalog')).toEqual(missing);
  expect(await ask('auth:getUser')).toMatchObject({ status: 'unauthenticated' });
  expect(await ask('auth:logout')).toEqual({ success: true });
  // The refusals and the logout must have managed without a network call or a browser.
  expect([fetched.mock.calls, openExternal.mock.calls]).toEqual([[], []]);
  fetched.mockRestore();
});

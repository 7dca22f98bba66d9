import { EventEmitter } from 'node:events';
import type { Main } from '@main/app/types';
import { createProtector } from '@main/storage/protector';
import { getProviderSignIns } from '@shared/accounts/providerSignIn';
import { createTestMain } from '@support/main';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startCopilot } from '.';

const KEY = 'github_copilot_github_token';
const signIn = { ...getProviderSignIns({}).copilot, minimumPollMs: 5 };
let workbench: Awaited<ReturnType<typeof createTestMain>>;
/** GitHub's answers by path. */
let answers: Record<string, () => Response | Promise<Response>>;

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  workbench = await createTestMain();
  onTestFinished(workbench.stop);
  answers = {
    '/login/oauth/access_token': () => Response.json({ access_token: 'gho_1' }),
    '/user': () => Response.json({ login: 'octocat' }),
    '/copilot_internal/v2/token': () => Response.json({ token: 'tid=1' }),
  };
  workbench.main.shell.net.fetch = async url => answers[new URL(url).pathname]!();
});

const useAccount = () =>
  workbench.main.store.set('app_config', { providers: { 'github-copilot': { authType: 'oauth' } } });
const poll = () => workbench.ask('github-copilot:poll-for-token', { deviceCode: 'd', interval: 0, expiresIn: 60 });
const status = () => workbench.ask('github-copilot:status');

test('signs in, renews the token after a restart, and forgets everything at sign-out', async () => {
  startCopilot(workbench.main, signIn);
  const baseUrl = signIn.defaultApiBaseUrl;
  expect(await poll()).toEqual({ success: true, token: 'tid=1', githubUser: 'octocat', baseUrl });
  const stored = workbench.main.store.getDatabase().prepare('SELECT value FROM kv WHERE key = ?').pluck().get(KEY);
  expect(stored).not.toContain('gho_1');

  useAccount();
  const restarted = startCopilot(workbench.main, signIn);
  expect(restarted.getCurrentCopilotToken()).toBeNull();
  expect(await status()).toEqual({ loggedIn: true, githubUser: 'octocat' });
  answers['/user'] = () => Promise.reject(new Error('no network'));
  expect(await status()).toEqual({ loggedIn: true });
  answers['/user'] = () => new Response('', { status: 401 });
  expect(await status()).toEqual({ loggedIn: false });
  answers['/copilot_internal/v2/token'] = () => Response.json({ token: 'tid=2' });
  expect(await workbench.ask('github-copilot:refresh-token')).toEqual({ success: true, token: 'tid=2', baseUrl });
  expect(workbench.sent).toEqual([['github-copilot:token-updated', { token: 'tid=2', baseUrl }]]);

  expect(await workbench.ask('github-copilot:sign-out')).toEqual({ success: true });
  expect(await status()).toEqual({ loggedIn: false });
  expect(restarted.getCurrentCopilotToken()).toBeNull();
  expect(await workbench.ask('github-copilot:refresh-token')).toEqual({
    success: false,
    error: 'No GitHub token available for Copilot token refresh',
  });
});

test('stores nothing of a sign-in that fails, is cancelled at its end or has lost its page', async () => {
  const mainWindow = new EventEmitter();
  const tokens = startCopilot({ ...workbench.main, mainWindow: mainWindow as Main['mainWindow'] }, signIn);
  answers['/copilot_internal/v2/token'] = () => new Response('', { status: 403 });
  expect(await poll()).toEqual({ success: false, error: 'You do not have an active GitHub Copilot subscription.' });

  answers['/copilot_internal/v2/token'] = async () => {
    await workbench.ask('github-copilot:cancel');
    return Response.json({ token: 'tid=1' });
  };
  expect(await poll()).toEqual({ success: false, error: 'Polling cancelled' });
  answers['/copilot_internal/v2/token'] = async () => {
    mainWindow.emit('pageLost');
    return Response.json({ token: 'tid=1' });
  };
  expect(await poll()).toEqual({ success: false, error: 'Polling cancelled' });
  expect([tokens.getCurrentCopilotToken(), workbench.main.store.get(KEY)]).toEqual([null, undefined]);
});

test('forgets an account that the settings do not use when their page or the program has ended', async () => {
  const mainWindow = new EventEmitter();
  const main = { ...workbench.main, mainWindow: mainWindow as Main['mainWindow'] };
  const tokens = startCopilot(main, signIn);
  await poll();
  mainWindow.emit('pageLost');
  expect([tokens.getCurrentCopilotToken(), main.store.get(KEY)]).toEqual([null, undefined]);

  await poll();
  startCopilot(main, signIn);
  expect(main.store.get(KEY)).toBeUndefined();

  await poll();
  useAccount();
  mainWindow.emit('pageLost');
  startCopilot(main, signIn);
  expect(main.store.get(KEY)).toBe('gho_1');
});

test('lets a second sign-in cancel the first', async () => {
  startCopilot(workbench.main, signIn);
  answers['/login/oauth/access_token'] = () => Response.json({ error: 'authorization_pending' });
  const first = poll();
  const second = poll();
  expect(await first).toEqual({ success: false, error: 'Polling cancelled' });
  answers['/login/oauth/access_token'] = () => Response.json({ access_token: 'gho_2' });
  expect(await second).toMatchObject({ success: true });
});

test('keeps the sign-in in memory only when the system has no key store', async () => {
  const main = { ...workbench.main, protector: createProtector(null) };
  startCopilot(main, signIn);
  main.store.set(KEY, 'gho_of_another_account');
  await poll();
  expect(await status()).toMatchObject({ loggedIn: true });
  expect(main.store.get(KEY)).toBeUndefined();
  startCopilot(main, signIn);
  expect(await status()).toEqual({ loggedIn: false });
});

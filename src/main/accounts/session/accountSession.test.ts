/*
 * Drives a real session, token store and bridge against a loopback server that plays the account
 * service. A test sets the answer for a path, calls the session, and then looks at three records:
 * the requests the server saw, the events sent to the windows and the calls of the cleared
 * listener. An answer may be a function, which lets a test act while a request is still under way;
 * the tests on late answers depend on that.
 */
import { startLoopbackServer } from '@support/loopbackServer';
import { createTestMain } from '@support/main';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { t } from '../texts';
import { AccountSession } from './accountSession';
import { AuthStore } from './authStore';
import { Keyfrom } from './keyfrom';

type Answer = { status?: number; data?: unknown; code?: number; message?: string };

const signIn = { accessToken: 'a1', refreshToken: 'r1', user: { userId: 'u1' }, quota: { freeCreditsTotal: 5 } };

/**
 * Keyed by path without the query. A path that has no entry is answered with 404.
 */
let answers: Record<string, Answer | (() => Promise<Answer>)>;
let seen: { path: string; authorization?: string; body: string }[];
let session: AccountSession;
let auth: AuthStore;
let events: unknown[][];
const cleared = vi.fn();

beforeEach(async () => {
  for (const method of ['log', 'info', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
  // The mock is shared by the whole file, so calls of an earlier test would otherwise be counted.
  cleared.mockReset();
  seen = [];
  answers = {
    '/api/auth/exchange': { data: signIn },
    '/api/user/profile': { data: { userId: 'u1', avatarUrl: 'b' } },
    '/api/user/quota': { data: { freeCreditsTotal: 7 } },
    '/api/auth/logout': {},
  };
  const server = await startLoopbackServer(async (request, response) => {
    let body = '';
    for await (const chunk of request) body += chunk;
    // Cuts off the query, so that a request finds its answer whatever parameters the session has
    // added.
    const path = request.url!.replace(/\?.*/, '');
    seen.push({ path, authorization: request.headers.authorization, body });
    const answer = answers[path] ?? { status: 404 };
    // An answer that names neither status nor code is a success: 200 with code 0. { code: 7 } is
    // therefore a refusal inside a 200 response.
    const { status = 200, code = 0, ...rest } = typeof answer === 'function' ? await answer() : answer;
    response.writeHead(status).end(JSON.stringify({ code, ...rest }));
  });
  onTestFinished(server.stop);
  vi.stubEnv('VUDIZIZAD_SERVER_API_URL', server.url);

  const { main, sent, stop } = await createTestMain();
  onTestFinished(stop);
  events = sent;
  auth = new AuthStore(main.store);
  const keyfrom = new Keyfrom({ store: main.store, auth, app: main.shell.app });
  session = new AccountSession({ auth, keyfrom, fetch, publish: main.bridge.publish });
  session.on('cleared', cleared);
});

test('signs in with a code, restores the session and signs out', async () => {
  expect(await session.getUser()).toEqual({ success: false, status: 'unauthenticated', hasCredentials: false });
  // Without tokens the session answers by itself and sends nothing.
  expect(seen).toEqual([]);

  expect(await session.exchange('code')).toMatchObject({ user: { userId: 'u1' }, quota: { creditsRemaining: 5 } });
  expect(JSON.parse(seen[0]!.body)).toMatchObject({ authCode: 'code', firstKeyfrom: 'official', version: '1' });
  const restored = await session.getUser();
  expect(restored).toMatchObject({ success: true, user: { avatarUrl: 'b' }, quota: { creditsLimit: 7 } });

  // The service fails to log out, yet the local state must be gone as soon as logout returns. That
  // is why the next checks don't wait.
  answers['/api/auth/logout'] = { status: 500 };
  session.logout();
  expect([auth.getAuthTokens(), auth.getAuthUser()]).toEqual([null, null]);
  expect(cleared.mock.calls).toEqual([['user_logout']]);
  expect(events).toEqual([['auth:sessionChanged', { status: 'unauthenticated', reason: 'user_logout' }]]);
  // The service is told in the background, so the request has to be polled for. It still carries
  // the old token, although the store is already empty.
  await expect.poll(() => seen.at(-1)).toMatchObject({ path: '/api/auth/logout', authorization: 'Bearer a1' });
});

test('says why the service refused the code', async () => {
  // Covers three ways to fail: a refusal with the service's own message, a bare HTTP status, and a
  // service that can't be reached.
  answers['/api/auth/exchange'] = { code: 7, message: 'The code is used up.' };
  await expect(session.exchange('code')).rejects.toThrow('The code is used up.');
  answers['/api/auth/exchange'] = { status: 503 };
  await expect(session.exchange('code')).rejects.toThrow('Exchange failed: 503');
  // The address is looked up for each request, so changing the variable affects the session that
  // already exists.
  vi.stubEnv('VUDIZIZAD_SERVER_API_URL', 'http://127.0.0.1:1');
  await expect(session.exchange('code')).rejects.toThrow(t('accountServiceUnreachable'));
  expect(auth.getAuthTokens()).toBeNull();
});

test('keeps the user while the service fails, and signs out when it refuses the tokens', async () => {
  await session.exchange('code');
  answers['/api/user/quota'] = { status: 500 };
  // A missing quota doesn't spoil the sign-in. Once the profile fails too, the stored user is
  // returned as cachedUser instead.
  expect(await session.getUser()).toMatchObject({ success: true, quota: null });
  answers['/api/user/profile'] = { status: 500 };
  const unavailable = { status: 'temporarily_unavailable', hasCredentials: true, cachedUser: { userId: 'u1' } };
  expect(await session.getUser()).toMatchObject(unavailable);

  // The 401 makes the session try its refresh token, which is the last request seen. The refusal
  // of that token is what ends the session.
  answers['/api/user/profile'] = { status: 401 };
  answers['/api/auth/refresh'] = { code: 40100 };
  expect(await session.getUser()).toMatchObject({ status: 'expired', hasCredentials: false, cachedUser: null });
  expect(seen.at(-1)!.body).toBe('{"refreshToken":"r1"}');
  expect(events[0]).toEqual(['auth:sessionChanged', { status: 'expired', reason: 'refresh_rejected' }]);
  expect(cleared.mock.calls).toEqual([['refresh_rejected']]);
});

test('drops answers that arrive after the user has signed out', async () => {
  await session.exchange('code');
  // Signs out while the profile is on its way. getUser must notice this, start over and find no
  // tokens, and must not save the late user.
  answers['/api/user/profile'] = async () => {
    session.logout();
    return { data: { userId: 'u1' } };
  };
  expect(await session.getUser()).toMatchObject({ status: 'unauthenticated' });
  expect(auth.getAuthUser()).toBeNull();

  // Here a sign-out overtakes the exchange itself, so its tokens must not be stored.
  answers['/api/auth/exchange'] = async () => {
    session.logout();
    return { data: signIn };
  };
  await expect(session.exchange('code')).rejects.toThrow('replaced');
  expect(auth.getAuthTokens()).toBeNull();
});

test('a refusal of the old tokens does not end a new sign-in', async () => {
  await session.exchange('code');
  answers['/api/user/profile'] = { status: 401 };
  answers['/api/auth/refresh'] = { code: 40100 };
  // While the second code is being exchanged, the old tokens expire. That clears the stored
  // session but doesn't count as giving up the sign-in, so the new tokens are still saved
  // afterwards.
  answers['/api/auth/exchange'] = async () => {
    expect(await session.getUser()).toMatchObject({ status: 'expired' });
    return { data: { ...signIn, refreshToken: 'r2' } };
  };
  await session.exchange('another code');
  expect(auth.getAuthTokens()).toMatchObject({ refreshToken: 'r2' });
});

test('claims a reward with its code alone', async () => {
  // A blank code is refused before a request is made. ' spring ' is sent as 'spring', with nothing
  // else in the body.
  await expect(session.claimCreditsFinalReward(' ')).rejects.toThrow('Missing campaign code');
  await session.exchange('code');
  answers['/api/credits-reset-campaign/free-credits/claim'] = { data: { creditsGranted: 3 } };
  expect(await session.claimCreditsFinalReward(' spring ')).toEqual({ creditsGranted: 3 });
  expect(seen.at(-1)).toMatchObject({ authorization: 'Bearer a1', body: '{"campaignCode":"spring"}' });
});

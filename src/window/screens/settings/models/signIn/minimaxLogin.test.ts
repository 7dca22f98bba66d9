// @vitest-environment happy-dom
import { getProviderSignIns } from '@shared/accounts/providerSignIn';
import { installTestBridge } from '@support/windowBridge';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { generateMiniMaxPkce, loginToMiniMax } from './minimaxLogin';

/**
 * The expiry of 7 is passed through as it is, so the first test can compare it directly.
 */
const TOKENS = { status: 'success', access_token: 'access', refresh_token: 'refresh', expired_in: 7 };
const CODE = { user_code: 'AB12', verification_uri: 'https://page.example' };
const openExternal = vi.fn();
const showCode = vi.fn();
/** The forms that were sent, with the seconds since the start. */
let sent: { url: string; at: number; form: Record<string, string> }[];
/**
 * Tests replace these two functions to change the server's answers; the defaults are set again
 * before each test.
 */
let answerCode: (form: Record<string, string>) => object;
let answerToken: () => object;

beforeEach(() => {
  // setImmediate stays real, because the login helper uses it to let work outside the fake clock
  // finish.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const start = Date.now();
  sent = [];
  // Sends back the state from the form, since the login refuses a code with a different one.
  answerCode = ({ state }) => ({ data: { ...CODE, state } });
  answerToken = () => ({ data: TOKENS });
  installTestBridge({
    'shell:openExternal': openExternal,
    'api:fetch': ({ url, body }) => {
      const form = Object.fromEntries(new URLSearchParams(body));
      sent.push({ url, at: (Date.now() - start) / 1000, form });
      // The answer is spread last below, so a test can override ok and status as well as data.
      const answer = url.endsWith('/code') ? answerCode(form) : answerToken();
      return { ok: true, status: 200, ...answer };
    },
  });
});

/**
 * Runs a login to its end by moving the fake clock from timer to timer. A failure resolves with
 * its message, so tests compare either tokens or a text.
 */
async function login(region: 'cn' | 'global' = 'cn', signal = new AbortController().signal) {
  const signIn = { ...getProviderSignIns({}).minimax, clientId: 'us', scope: 'a b' };
  let isDone = false;
  const result = loginToMiniMax(signIn, region, signal, showCode)
    .catch((error: Error) => error.message)
    .finally(() => {
      isDone = true;
    });
  while (!isDone) {
    // The digest comes from another thread, whatever the timers say.
    await new Promise(setImmediate);
    // The clock stands still until the code request is sent. Otherwise a test's own cancel timer,
    // which is set before the login starts, could fire too early.
    if (sent.length) await vi.advanceTimersToNextTimerAsync();
  }
  return result;
}

test('shows the code, opens the page and takes the tokens', async () => {
  expect(await login()).toEqual({
    oauthAccessToken: 'access',
    oauthRefreshToken: 'refresh',
    oauthTokenExpiresAt: 7,
    oauthBaseUrl: 'https://api.minimaxi.com/anthropic',
  });
  expect(showCode).toHaveBeenCalledWith({ userCode: 'AB12', verificationUri: 'https://page.example' });
  expect(openExternal).toHaveBeenCalledWith('https://page.example');
  const [code, token] = sent;
  expect(code!.form).toMatchObject({ response_type: 'code', client_id: 'us', scope: 'a b' });
  // Computes the challenge again from the verifier in the second form, which proves that both
  // requests belong to the same pair.
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(token!.form.code_verifier));
  expect(code!.form.code_challenge).toBe(Buffer.from(digest).toString('base64url'));
});

test('asks less and less often, for five minutes', async () => {
  // A failed poll without a status field is no final answer, so the login goes on asking.
  answerToken = () => ({ ok: false, status: 500, data: {} });
  expect(await login()).toBe('MiniMax OAuth timed out waiting for authorization');
  // The waits are 2, 3, 4.5, 6.75, 10 and 10 seconds. The fifth would be 10.125 but is capped at
  // 10.
  expect(sent.slice(1, 7).map(({ at }) => at)).toEqual([2, 5, 9.5, 16.25, 26.25, 36.25]);
  // The deadline is checked before a wait, not after it. The wait that starts at 296.25 seconds
  // still ends in a request at 306.25.
  expect(sent.at(-1)!.at).toBeLessThan(311);
});

test('stops asking when the user cancels', async () => {
  answerToken = () => ({ data: {} });
  const cancelled = new AbortController();
  // Four seconds lie between the polls at 2 and 5 seconds, so only the code request and one poll
  // are sent.
  setTimeout(() => cancelled.abort(new Error('cancelled')), 4_000);
  expect(await login('cn', cancelled.signal)).toBe('cancelled');
  expect(sent).toHaveLength(2);
});

test('takes no tokens that arrive after the user has cancelled', async () => {
  const cancelled = new AbortController();
  // The wait is already over when this aborts, so only the check after the token request can
  // notice it.
  answerToken = () => {
    cancelled.abort(new Error('cancelled'));
    return { data: TOKENS };
  };
  expect(await login('cn', cancelled.signal)).toBe('cancelled');
});

// Status 0 stands for a request without an HTTP answer, whose own error text is shown. The last
// row is complete except for its state.
test.each([
  [{ ok: false, status: 403 }, 'MiniMax OAuth authorization failed: 403'],
  [{ ok: false, status: 0, error: 'no network' }, 'no network'],
  [{ data: { error: 'unknown client' } }, 'unknown client'],
  [{ data: 'a page' }, 'MiniMax OAuth returned incomplete authorization payload'],
  [{ data: { ...CODE, state: 'x' } }, 'MiniMax OAuth state mismatch: possible CSRF attack or session corruption'],
])('ends without a code after %j', async (answer, message) => {
  answerCode = () => answer;
  expect(await login()).toBe(message);
  expect(sent).toHaveLength(1);
});

// The server's own message comes first, then a general one. A success without a refresh token is a
// failure too.
test.each([
  [{ status: 'error', base_resp: { status_msg: 'refused' } }, 'refused'],
  [{ status: 'error' }, 'MiniMax OAuth error'],
  [{ status: 'success', access_token: 'access' }, 'MiniMax OAuth returned incomplete token payload'],
])('ends without tokens after %j', async (data, message) => {
  answerToken = () => ({ data });
  expect(await login()).toBe(message);
});

// An address without a scheme gets https, one with http keeps it, and a blank one gives way to the
// region's server.
test.each([
  ['relay.example/a', 'https://relay.example/a'],
  ['http://relay.example', 'http://relay.example'],
  [' ', 'https://api.minimax.io/anthropic'],
])('uses the server "%s" as %s', async (resource_url, address) => {
  answerToken = () => ({ data: { ...TOKENS, resource_url } });
  expect(await login('global')).toMatchObject({ oauthBaseUrl: address });
});

test('makes secrets of the usual length', async () => {
  const { verifier, challenge, state } = await generateMiniMaxPkce();
  // 32 bytes make 44 base64 characters with one "=" of padding, so 43 remain. 16 bytes make 24
  // with two, so 22 remain.
  expect([verifier.length, challenge.length, state.length]).toEqual([43, 43, 22]);
});

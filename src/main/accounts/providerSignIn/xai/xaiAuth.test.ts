/*
 * Drives `XaiAuth` through its two flows, the browser with a real loopback callback and the device
 * code with polling. `fetchAnswer` plays the xAI service: it takes its replies from `answers` and
 * records each form it receives in `sent`. A test changes `answers` before it starts a login, then
 * checks the result and what reached `persistXaiCredential`. `beforeEach` resets this shared state
 * and picks a new callback port.
 */
import { createHash } from 'node:crypto';
import { getProviderSignIns } from '@shared/accounts/providerSignIn';
import { startLoopbackServer } from '@support/loopbackServer';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { XaiAuth, XaiCallbackPortBusyError } from './xaiAuth';

/**
 * The query in the first address shows whether the login keeps parameters that are already there
 * when it adds its own.
 */
const DISCOVERY = {
  authorization_endpoint: 'https://auth.x.ai/authorize?tenant=1',
  token_endpoint: 'https://auth.x.ai/token',
  device_authorization_endpoint: 'https://auth.x.ai/device',
};
const TOKENS = { access_token: 'access', refresh_token: 'refresh', expires_in: 60 };
/**
 * The interval is in seconds, so polls come about 10 ms apart. There is no `expires_in`, which
 * leaves the lifetime to the default.
 */
const DEVICE = {
  device_code: 'the-device-code',
  user_code: 'AB-12',
  verification_uri: 'https://x.ai/device',
  interval: 0.01,
};

const openExternal = vi.fn<(url: string) => Promise<void>>();
const persistXaiCredential = vi.fn();
const sent: Record<string, string>[] = [];
let answers: Record<string, object | object[]>;
let redirectUri: string;
let auth: XaiAuth;

/** Answers by the last part of the address. A list is answered one by one. */
async function fetchAnswer(url: string, init?: RequestInit) {
  const place = new URL(url).pathname.split('/').at(-1)!;
  if (init?.body) sent.push(Object.fromEntries(new URLSearchParams(String(init.body))));
  const planned = answers[place];
  // `shift` uses up a list, so it needs one entry for each expected request.
  const answer = Array.isArray(planned) ? planned.shift() : planned;
  // An answer with an `error` field gets status 400, as OAuth services send it, and needs no
  // separate setting in the tests.
  return new Response(JSON.stringify(answer), { status: answer && 'error' in answer ? 400 : 200 });
}

beforeEach(async () => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
  answers = { 'openid-configuration': DISCOVERY, token: TOKENS, device: DEVICE };
  sent.length = 0;
  openExternal.mockReset().mockResolvedValue();
  persistXaiCredential.mockReset();
  const server = await startLoopbackServer(() => {});
  server.stop();
  redirectUri = `${server.url}/callback`;
  auth = new XaiAuth({ ...deps(), fetch: fetchAnswer });
  onTestFinished(() => auth.cancel());
});

/**
 * A function, because `redirectUri` changes: a test can set another address and build a second
 * `XaiAuth` from it.
 */
function deps() {
  const signIn = { ...getProviderSignIns({}).xai, clientId: 'ours', scope: 'offline_access', redirectUri };
  // Waits of a few milliseconds keep the polling tests quick.
  const times = { pollMs: 5, slowDownMs: 40, minimumPollMs: 1 };
  return { signIn: { ...signIn, ...times }, openExternal, profiles: { persistXaiCredential } };
}

const openedPage = async () => {
  await vi.waitFor(() => expect(openExternal).toHaveBeenCalled());
  return new URL(openExternal.mock.lastCall![0]);
};

test('signs in through the browser', async () => {
  const login = auth.startXaiOAuthLogin();
  const { searchParams } = await openedPage();
  expect(Object.fromEntries(searchParams)).toMatchObject({
    tenant: '1',
    client_id: 'ours',
    scope: 'offline_access',
    referrer: 'openclaw',
  });

  const visit = (init: RequestInit, query = '') => fetch(`${redirectUri}${query}`, init);
  // The login page may call the callback from a script, so the browser asks first. An xAI origin
  // is named in the answer; one that merely begins like it gets no such header and is blocked by
  // the browser.
  const asked = await visit({ method: 'OPTIONS', headers: { origin: 'https://accounts.x.ai' } });
  expect([asked.status, asked.headers.get('access-control-allow-origin')]).toEqual([204, 'https://accounts.x.ai']);
  const stranger = await visit({ method: 'OPTIONS', headers: { origin: 'https://x.ai.example' } });
  expect([stranger.status, stranger.headers.get('access-control-allow-origin')]).toEqual([204, null]);
  // A wrong method is refused without ending the login, as the successful visit after it shows.
  expect((await visit({ method: 'POST' })).status).toBe(405);
  expect((await visit({}, `?code=a&state=${searchParams.get('state')}`)).status).toBe(200);

  expect(await login).toEqual({ flow: 'browser' });
  const [exchange] = sent;
  expect(exchange).toMatchObject({ code: 'a', code_challenge: searchParams.get('code_challenge') });
  // The exchange carries the verifier and the challenge. The hash ties them together, and the
  // check before it ties the challenge to the opened page.
  expect(createHash('sha256').update(exchange!.code_verifier!).digest('base64url')).toBe(exchange!.code_challenge);
  expect(persistXaiCredential).toHaveBeenCalledWith({
    tokens: expect.objectContaining({ accessToken: 'access', refreshToken: 'refresh' }),
    identity: {},
    tokenEndpoint: DISCOVERY.token_endpoint,
    flow: 'browser',
  });
});

test('signs in with a code when another program holds the port', async () => {
  const other = await startLoopbackServer(() => {});
  onTestFinished(other.stop);
  redirectUri = `${other.url}/callback`;
  auth = new XaiAuth({ ...deps(), fetch: fetchAnswer });
  // The special error class is what lets the caller choose the device code instead. It must come
  // before a browser opens.
  await expect(auth.startXaiOAuthLogin()).rejects.toThrow(XaiCallbackPortBusyError);
  expect(openExternal).not.toHaveBeenCalled();

  // One entry for each poll: wait on, wait longer, done.
  answers.token = [{ error: 'authorization_pending' }, { error: 'slow_down' }, TOKENS];
  const onDeviceCode = vi.fn();
  const begin = performance.now();
  expect(await auth.startXaiDeviceCodeLogin(onDeviceCode)).toEqual({ flow: 'device-code' });
  // Two waits at the 10 ms interval would take about 20 ms, so at least 40 shows that `slow_down`
  // lengthened the second one.
  expect(performance.now() - begin).toBeGreaterThanOrEqual(40);
  expect(onDeviceCode).toHaveBeenCalledExactlyOnceWith({
    userCode: 'AB-12',
    verificationUri: 'https://x.ai/device',
    expiresInMs: 300_000,
  });
  expect((await openedPage()).href).toBe('https://x.ai/device');
});

// Each row replaces some answers and names part of the expected error. A pending answer with a
// lifetime of 0.02 seconds has to run out after 20 ms, and a repeated device code must appear as
// `***`.
test.each([
  [{ token: { error: 'access_denied' } }, 'xAI device authorization was denied'],
  [{ token: { error: 'authorization_denied' } }, 'xAI device authorization was denied'],
  [{ token: { error: 'expired_token' } }, 'xAI device code expired. Re-run the login.'],
  [{ token: { error: 'odd', error_description: 'not the-device-code' } }, 'exchange failed (400): odd (not ***)'],
  [{ token: { error: 'authorization_pending' }, device: { ...DEVICE, expires_in: 0.02 } }, 'authorization timed out'],
  [{ token: { access_token: 'a' } }, 'missing refresh_token. Re-run the login'],
  [{ device: { ...DEVICE, verification_uri: 'https://x.ai.example' } }, 'device verification URI is not an address'],
  [{ device: { device_code: 'd' } }, 'missing device_code, user_code, or verification_uri'],
  [
    { 'openid-configuration': { ...DISCOVERY, token_endpoint: 'http://x.ai/token' } },
    'token endpoint is not an address',
  ],
  [{ 'openid-configuration': {} }, 'missing device code endpoints'],
  [{ 'openid-configuration': { error: 'down' } }, 'xAI OAuth discovery failed (400): down'],
])('does not sign in with %j', async (changes, failure) => {
  // Replaces whole entries of the object that `beforeEach` made, so the shared constants stay as
  // they are for the next row.
  Object.assign(answers, changes);
  await expect(auth.startXaiDeviceCodeLogin(() => {})).rejects.toThrow(failure);
  expect(persistXaiCredential).not.toHaveBeenCalled();
});

test('a cancel ends the wait for the code', async () => {
  answers.token = { error: 'authorization_pending' };
  // With a minute between polls, only the cancel can end this login within the time of the test.
  answers.device = { ...DEVICE, interval: 60 };
  const login = expect(auth.startXaiDeviceCodeLogin(() => {})).rejects.toThrow('cancelled');
  // The two forms are the device request and the first poll; the discovery has no body and isn't
  // counted. From here on the login sits in its wait.
  await vi.waitFor(() => expect(sent).toHaveLength(2));
  // Both flows share one place, so a device login also keeps a browser login out.
  await expect(auth.startXaiOAuthLogin()).rejects.toThrow('Another xAI login is already in progress');
  auth.cancel();
  await login;
});

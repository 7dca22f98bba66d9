/*
 * Runs `OpenAICodexAuth` against a real loopback callback and a real temporary directory; only the
 * token endpoint and the browser are mocks. A test starts a login, lets `comeBack` play the
 * returning browser, and then checks the promise, the page shown and the auth file. The mocks, the
 * directory and the callback port are shared variables that `beforeEach` renews, so no test sees
 * the sign-in of another.
 */
import { createHash } from 'node:crypto';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { getProviderSignIns } from '@shared/accounts/providerSignIn';
import { startLoopbackServer } from '@support/loopbackServer';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { OpenAICodexAuth } from './openaiCodexAuth';

const fetched = vi.fn<(url: string, init?: RequestInit) => Promise<Response>>();
const openExternal = vi.fn<(url: string) => Promise<void>>();
let auth: OpenAICodexAuth;
let redirectUri: string;

/**
 * The head and signature are plain words, so these tests hold only while the claims are read
 * without a signature check.
 */
const jwt = (claims: object) => `head.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.signature`;
const idToken = jwt({
  email: 'ann@example.com',
  exp: 2_000_000_000,
  'https://api.openai.com/auth': { chatgpt_account_id: 'account-1' },
});
const answerWith = (answer: object, status = 200) => new Response(JSON.stringify(answer), { status });

/**
 * Starts a server just to learn a port that the system had free, and stops it so that the login
 * itself can listen there.
 */
async function freePort() {
  const server = await startLoopbackServer(() => {});
  server.stop();
  return new URL(server.url).port;
}

beforeEach(async () => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
  fetched
    .mockReset()
    .mockImplementation(async () =>
      answerWith({ access_token: 'access', refresh_token: 'refresh', id_token: idToken, expires_in: 60 }),
    );
  openExternal.mockReset().mockResolvedValue();
  const userData = fs.mkdtempSync(path.join(os.tmpdir(), 'codex-'));
  redirectUri = `http://localhost:${await freePort()}/auth/callback`;
  const signIn = { ...getProviderSignIns({}).openai, redirectUri };
  auth = new OpenAICodexAuth({ signIn, userData, fetch: fetched, openExternal });
  // The cancel ends a login that a failed test left waiting, so it can't hold its port or write
  // into the removed directory.
  onTestFinished(() => {
    auth.cancelOpenAICodexLogin();
    fs.rmSync(userData, { recursive: true });
  });
});

/** Plays the browser that comes back from the login page with these parameters. */
async function comeBack(params: Record<string, string>) {
  // The random `state` can be learned only from the opened address, so the browser can't come back
  // earlier.
  await vi.waitFor(() => expect(openExternal).toHaveBeenCalled());
  const { state, ...query } = Object.fromEntries(new URL(openExternal.mock.lastCall![0]).searchParams);
  // `params` come last, so a test can replace the right `state` with a foreign one. The numeric
  // address spares the request from a `localhost` that resolves to IPv6.
  const address = `${redirectUri.replace('localhost', '127.0.0.1')}?${new URLSearchParams({ state: state!, ...params })}`;
  const response = await fetch(address);
  return { query, status: response.status, page: await response.text() };
}

test('signs in through the browser, and keeps the tokens for the runtime alone', async () => {
  const login = auth.startOpenAICodexLogin();
  // The refused second call must leave the first login running, which the rest of this test
  // completes.
  await expect(auth.startOpenAICodexLogin()).rejects.toThrow('Another ChatGPT login is already in progress');
  await vi.waitFor(() => expect(openExternal).toHaveBeenCalled());
  // Browsers ask for an icon on their own. Such a request gets a 404 and must not end the wait for
  // the callback.
  const icon = await fetch(new URL('/favicon.ico', redirectUri.replace('localhost', '127.0.0.1')));
  expect([icon.status, await icon.text()]).toEqual([404, 'Not found']);

  const { query, status, page } = await comeBack({ code: 'the code' });
  expect([status, page]).toEqual([200, expect.stringContaining('return to Kelvra Vorlo Code.')]);
  expect(await login).toMatchObject({ email: 'ann@example.com', accountId: 'account-1', accessToken: 'access' });
  expect(query).toMatchObject({ redirect_uri: redirectUri, originator: 'codex_cli_rs', code_challenge_method: 'S256' });

  const sent = Object.fromEntries(new URLSearchParams(String(fetched.mock.lastCall![1]!.body)));
  expect(sent).toMatchObject({ grant_type: 'authorization_code', code: 'the code', redirect_uri: redirectUri });
  // The PKCE proof: the verifier sent with the code must hash to the challenge that the login page
  // received earlier.
  expect(createHash('sha256').update(sent.code_verifier!).digest('base64url')).toBe(query.code_challenge);

  const file = auth.getCodexAuthFilePath();
  // `toEqual` also fails on an additional field, so the email and expiry may not slip into the
  // file that the runtime reads.
  expect(JSON.parse(fs.readFileSync(file, 'utf8'))).toEqual({
    OPENAI_API_KEY: null,
    auth_mode: 'chatgpt',
    tokens: { id_token: idToken, access_token: 'access', refresh_token: 'refresh', account_id: 'account-1' },
    last_refresh: expect.stringMatching(/^\d{4}-.*Z$/),
  });
  // The mask drops the file type bits of `mode`, which leaves the permissions alone: owner only
  // for both the file and its directory.
  expect([fs.statSync(file).mode & 0o777, fs.statSync(path.dirname(file)).mode & 0o777]).toEqual([0o600, 0o700]);
  // Here the expiry comes from the id token, whose `exp` of 2_000_000_000 seconds becomes
  // 2_000_000_000_000 milliseconds. The 60 seconds of the token answer aren't stored.
  expect(auth.readOpenAICodexAuthFile()).toMatchObject({ email: 'ann@example.com', expiresAt: 2_000_000_000_000 });

  // The second logout finds no file, and neither it nor the read after it may warn, because being
  // signed out is a normal state.
  auth.logoutOpenAICodex();
  auth.logoutOpenAICodex();
  expect(auth.readOpenAICodexAuthFile()).toBeUndefined();
  expect(console.warn).not.toHaveBeenCalled();
});

// Each row holds the callback's parameters, the login's error and a text of the page. The error
// keeps the markup as it came, while the page must show it escaped. An empty code counts as a
// missing one.
test.each([
  [{ error: 'access_denied', error_description: '<b>No</b>' }, 'OAuth error: <b>No</b>', '&lt;b&gt;No&lt;/b&gt;'],
  [{ code: '' }, 'Missing code or state in callback', 'Missing code or state in callback'],
  [{ code: 'a', state: 'foreign' }, 'OAuth state mismatch', 'possible CSRF'],
])('ends after the callback %j', async (params, failure, shown) => {
  // The expectation is attached before the callback arrives, so the rejection has a handler by the
  // time it happens.
  const login = expect(auth.startOpenAICodexLogin()).rejects.toThrow(failure);
  const { status, page } = await comeBack(params as Record<string, string>);
  expect([status, page]).toEqual([400, expect.stringContaining(shown)]);
  await login;
  expect(fetched).not.toHaveBeenCalled();
  expect(fs.existsSync(auth.getCodexAuthFilePath())).toBe(false);
});

// A blank access token counts as missing. The second answer repeats the code, which must appear in
// the error as `***`.
test.each([
  [() => answerWith({ access_token: ' ', refresh_token: 'r' }), 'Token exchange returned an incomplete payload'],
  [() => new Response('the-long-code is bad', { status: 400 }), 'Token exchange failed: HTTP 400 *** is bad'],
])('says why there are no tokens (%#)', async (answer, failure) => {
  fetched.mockImplementation(async () => answer());
  const login = expect(auth.startOpenAICodexLogin()).rejects.toThrow(failure);
  await comeBack({ code: 'the-long-code' });
  await login;
});

test('a cancelled login makes room for the next at once', async () => {
  const first = expect(auth.startOpenAICodexLogin()).rejects.toThrow('Login cancelled by user');
  await vi.waitFor(() => expect(openExternal).toHaveBeenCalledOnce());
  auth.cancelOpenAICodexLogin();
  // Starts before the first login has settled. When the first one then cleans up, it must not
  // clear the controller of this one, and its port must be free again.
  const second = auth.startOpenAICodexLogin();
  await first;
  // `comeBack` takes the state from the latest opened address, so it has to wait until that is the
  // second login's.
  await vi.waitFor(() => expect(openExternal).toHaveBeenCalledTimes(2));
  await comeBack({ code: 'a' });
  expect(await second).toMatchObject({ accessToken: 'access' });
});

test('a login that is cancelled during the exchange leaves no tokens', async () => {
  let finish = (_: Response) => {};
  // This fetch ignores the signal and answers after the cancel, so only the check between the
  // exchange and the write can keep the tokens off the disk.
  fetched.mockReturnValue(new Promise(resolve => (finish = resolve)));
  const login = expect(auth.startOpenAICodexLogin()).rejects.toThrow('Login cancelled by user');
  await comeBack({ code: 'a' });
  auth.cancelOpenAICodexLogin();
  finish(answerWith({ access_token: 'access', refresh_token: 'refresh' }));
  await login;
  expect(fs.existsSync(auth.getCodexAuthFilePath())).toBe(false);
});

test('a login for which the disk has no room leaves the earlier one', async () => {
  const first = auth.startOpenAICodexLogin();
  await comeBack({ code: 'a' });
  await first;
  // Without this, `comeBack` would see the first login's call and return with its old state.
  openExternal.mockClear();
  const write = fs.writeFileSync;
  // The second login writes twice: the first call only makes sure that the file exists and goes
  // through, the next leaves half a JSON text and throws. The earlier tokens must still be
  // readable afterwards.
  vi.spyOn(fs, 'writeFileSync')
    .mockImplementationOnce(write)
    .mockImplementationOnce((file, _text, options) => {
      write(file, '{ "half"', options);
      throw new Error('no space left');
    });
  fetched.mockResolvedValue(answerWith({ access_token: 'other', refresh_token: 'other' }));
  const second = expect(auth.startOpenAICodexLogin()).rejects.toThrow('no space left');
  await comeBack({ code: 'b' });
  await second;
  expect(auth.readOpenAICodexAuthFile()).toMatchObject({ accessToken: 'access', email: 'ann@example.com' });
});

test('names the port that another program holds', async () => {
  const other = await startLoopbackServer(() => {});
  onTestFinished(other.stop);
  const signIn = { ...getProviderSignIns({}).openai, redirectUri: `${other.url}/auth/callback` };
  const blocked = new OpenAICodexAuth({ signIn, userData: os.tmpdir(), fetch: fetched, openExternal });
  await expect(blocked.startOpenAICodexLogin()).rejects.toThrow(
    `Port ${new URL(other.url).port} is already in use. If the Codex CLI is running its own login flow`,
  );
  // The login listens before it opens the browser, so a busy port never leads the user to a page
  // that can't come back.
  expect(openExternal).not.toHaveBeenCalled();
});

// The flag tells whether a warning is expected. The first three texts are valid JSON without a
// usable ChatGPT sign-in and stay silent; only the text that breaks off is reported.
test.each([
  ['null', false],
  ['{"auth_mode":"apikey","tokens":{"access_token":"a","refresh_token":"b"}}', false],
  ['{"auth_mode":"chatgpt","tokens":{"access_token":" ","refresh_token":"b"}}', false],
  ['{"auth_mode":"chatgpt","tok', true],
])('nobody is signed in with the file %s', (text, isReported) => {
  fs.mkdirSync(auth.getCodexHomeDir());
  fs.writeFileSync(auth.getCodexAuthFilePath(), text);
  expect(auth.readOpenAICodexAuthFile()).toBeUndefined();
  expect(vi.mocked(console.warn).mock.calls.length > 0).toBe(isReported);
});

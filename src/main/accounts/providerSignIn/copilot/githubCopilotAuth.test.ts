import { getProviderSignIns } from '@shared/accounts/providerSignIn';
import { beforeEach, expect, test, vi } from 'vitest';
import { deriveCopilotApiBaseUrlFromToken, GithubCopilotAuth } from './githubCopilotAuth';

const signIn = { ...getProviderSignIns({}).copilot, minimumPollMs: 5, slowDownMs: 40 };
const fetch = vi.fn<(url: string, init?: RequestInit) => Promise<Response>>();
const auth = new GithubCopilotAuth({ signIn, fetch });
const json = (answer: object, status = 200) => new Response(JSON.stringify(answer), { status });
const poll = (expiresIn = 60, signal = new AbortController().signal) =>
  auth.pollForAccessToken('device', 0, expiresIn, signal);

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
  fetch.mockReset();
});

test('asks for a code, and says why GitHub gives none', async () => {
  fetch.mockResolvedValueOnce(
    json({ device_code: 'd', user_code: 'AB-12', verification_uri: 'https://x.example', interval: 5, expires_in: 900 }),
  );
  expect(await auth.requestDeviceCode()).toEqual({
    deviceCode: 'd',
    userCode: 'AB-12',
    verificationUri: 'https://x.example',
    interval: 5,
    expiresIn: 900,
  });
  expect(String(fetch.mock.lastCall![1]!.body)).toBe('client_id=Iv1.3f6d1e92c4b0a7d5&scope=read%3Auser');
  fetch.mockResolvedValueOnce(new Response('busy', { status: 503 }));
  await expect(auth.requestDeviceCode()).rejects.toThrow('Failed to request device code: HTTP 503 - busy');
  fetch.mockResolvedValueOnce(json({ error: 'device_flow_disabled' }));
  await expect(auth.requestDeviceCode()).rejects.toThrow('GitHub did not answer as expected. Please try again.');
});

test('waits until the user has entered the code, and longer when GitHub asks for it', async () => {
  const times: number[] = [];
  const answers = [{ error: 'authorization_pending' }, { error: 'slow_down' }, {}, { access_token: 'gho' }];
  fetch.mockImplementation(async () => {
    times.push(performance.now());
    return json(answers.shift()!);
  });
  expect(await poll()).toBe('gho');
  expect(times).toHaveLength(4);
  expect(times[2]! - times[1]!).toBeGreaterThanOrEqual(signIn.slowDownMs);
});

test.each([
  [{ error: 'expired_token' }, 'Device code expired. Please try again.'],
  [{ error: 'access_denied' }, 'Authorization was denied by the user.'],
  [{ error: 'odd', error_description: 'why' }, 'GitHub OAuth error: odd - why'],
  [{ error: 'odd' }, 'GitHub OAuth error: odd - '],
])('ends with %j', async (answer, message) => {
  fetch.mockResolvedValue(json(answer, 400));
  await expect(poll()).rejects.toThrow(message);
});

test('ends when the code has expired, the network is gone or the user cancels', async () => {
  fetch.mockImplementation(async () => json({ error: 'authorization_pending' }));
  await expect(poll(0.02)).rejects.toThrow('Device code expired. Please try again.');
  await expect(poll(60, AbortSignal.timeout(20))).rejects.toThrow('aborted');
  fetch.mockRejectedValue(new Error('no network'));
  await expect(poll()).rejects.toThrow('no network');
});

test.each([
  [1_800_000_000, 1_800_000_000_000],
  [1_800_000_000_000, 1_800_000_000_000],
  [10_000_000_000, 10_000_000_000_000],
])('reads %d as the time when the Copilot token expires', async (expires_at, expiresAt) => {
  fetch.mockResolvedValue(json({ token: 'tid=1;proxy-ep=proxy.business.example', expires_at }));
  const token = 'tid=1;proxy-ep=proxy.business.example';
  expect(await auth.getCopilotToken('gho')).toEqual({ token, expiresAt, baseUrl: 'https://api.business.example' });
});

test('gives a token without a time half an hour, and uses the common server if it names none', async () => {
  fetch.mockResolvedValue(json({ token: 'tid=1' }));
  const { expiresAt, baseUrl } = await auth.getCopilotToken('gho');
  expect(Math.round((expiresAt - Date.now()) / 60_000)).toBe(30);
  expect(baseUrl).toBe(signIn.defaultApiBaseUrl);
});

test.each([
  [401, 'GitHub token is invalid or expired. Please re-authenticate.'],
  [403, 'You do not have an active GitHub Copilot subscription.'],
  [500, 'Failed to get Copilot token: HTTP 500 - {"a":1}'],
  [200, 'GitHub did not answer as expected. Please try again.'],
])('says what status %d means', async (status, message) => {
  fetch.mockResolvedValue(json({ a: 1 }, status));
  await expect(auth.getCopilotToken('gho')).rejects.toThrow(message);
});

test.each([
  ['tid=1; PROXY-EP=https://Proxy.a.example;exp=2', 'https://api.a.example'],
  ['proxy-ep=own.a.example', 'https://own.a.example'],
  ['tid=proxy-ep=a.example', undefined],
  ['proxy-ep=https://', undefined],
  ['  ', undefined],
])('finds the server of %j', (token, address) => {
  expect(deriveCopilotApiBaseUrlFromToken(token)).toBe(address);
});

import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { formatCodexAuth, parseCodexAuth } from '@shared/runtime';
import { startLoopbackServer } from '@support/loopbackServer';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { refusal } from '../failure';
import { finishRenewals, openSignIns, withSignIn } from '.';

const MINUTE_MS = 60_000;
const jwt = (name: string, lifeMs: number) =>
  `${name}.${Buffer.from(JSON.stringify({ exp: (Date.now() + lifeMs) / 1_000 })).toString('base64url')}.x`;

const renewals: string[] = [];
let answerRenewal: () => Promise<{ status?: number; body: object }>;
let codexFile: string;
let storeFile: string;
let tokenEndpoint: string;

beforeEach(async () => {
  vi.spyOn(process.stdout, 'write').mockReturnValue(true);
  for (const name of ['http_proxy', 'HTTP_PROXY', 'https_proxy', 'HTTPS_PROXY']) vi.stubEnv(name, '');
  renewals.length = 0;
  answerRenewal = async () => ({ body: { access_token: jwt('new', 60 * MINUTE_MS), refresh_token: 'refresh-2' } });
  const service = await startLoopbackServer(async (request, response) => {
    let body = '';
    for await (const chunk of request) body += chunk;
    renewals.push(body);
    const { status = 200, body: answer } = await answerRenewal();
    response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(answer));
  });
  const stateDir = fs.mkdtempSync(path.join(os.tmpdir(), 'sign-ins-'));
  onTestFinished(() => {
    service.stop();
    fs.rmSync(stateDir, { recursive: true });
  });
  tokenEndpoint = `${service.url}/token`;
  vi.stubEnv('CRUBELAI_SIGN_IN', JSON.stringify({ openai: { tokenEndpoint, clientId: 'ours' } }));
  codexFile = path.join(stateDir, 'auth.json');
  storeFile = path.join(stateDir, 'auth-profiles.json');
  openSignIns({ stateDir, codexHome: stateDir });
});

function signInToChatGPT(accessToken: string, refreshToken = 'refresh-1') {
  fs.writeFileSync(codexFile, formatCodexAuth({ accessToken, refreshToken, accountId: 'account-1' }));
}

const nameOf = (token: unknown) => String(token).replace('Bearer ', '').split('.')[0];
const send = vi.fn(async (_url: string, _init: { headers: Record<string, string> }) => new Response());

/** Sends a request to a model, and returns the names of the tokens that it was sent with. */
async function ask(provider = 'openai', signal?: AbortSignal): Promise<(string | undefined)[]> {
  const before = send.mock.calls.length;
  const endpoint = { baseUrl: '', api: '', auth: 'oauth' as const, models: [] };
  const signedIn = withSignIn(provider, endpoint, send as unknown as typeof fetch);
  await signedIn('https://model.example', { headers: { Authorization: 'Bearer none' }, signal });
  return send.mock.calls.slice(before).map(([, { headers }]) => nameOf(headers.authorization));
}

test('takes the token from the file, as it is now', async () => {
  signInToChatGPT(jwt('first', 60 * MINUTE_MS));
  expect(await ask()).toEqual(['first']);
  expect(send.mock.lastCall![1].headers).toMatchObject({
    originator: 'codex_cli_rs',
    'chatgpt-account-id': 'account-1',
  });

  const whole = formatCodexAuth({ accessToken: jwt('second', 60 * MINUTE_MS), refreshToken: 'r' });
  fs.writeFileSync(codexFile, whole.slice(0, 80));
  const asked = ask();
  fs.writeFileSync(codexFile, whole);
  expect(await asked).toEqual(['second']);
  expect(renewals).toEqual([]);

  fs.rmSync(codexFile);
  await expect(ask()).rejects.toMatchObject({
    metadata: { failoverReason: 'auth', providerRuntimeFailureKind: 'auth_refresh' },
  });
});

test('renews the token shortly before it expires, once for all who need it', async () => {
  signInToChatGPT(jwt('old', 4 * MINUTE_MS));
  expect(await Promise.all([ask(), ask()])).toEqual([expect.arrayContaining(['new']), expect.arrayContaining(['new'])]);
  expect(renewals).toEqual(['grant_type=refresh_token&refresh_token=refresh-1&client_id=ours']);
  expect(parseCodexAuth(fs.readFileSync(codexFile, 'utf8'))).toMatchObject({
    accessToken: expect.stringMatching(/^new/),
    refreshToken: 'refresh-2',
    accountId: 'account-1',
  });
});

test('renews a token once that the provider refuses', async () => {
  signInToChatGPT(jwt('old', 60 * MINUTE_MS));
  send.mockRejectedValueOnce(refusal(401, ''));
  expect(await ask()).toEqual(['old', 'new']);
  send.mockRejectedValueOnce(refusal(401, '')).mockRejectedValueOnce(refusal(401, ''));
  await expect(ask()).rejects.toMatchObject({ metadata: { httpCode: '401', failoverReason: 'auth' } });
  expect(renewals).toHaveLength(2);
});

test('what the user does during a renewal holds', async () => {
  const renewed = answerRenewal;
  signInToChatGPT(jwt('old', MINUTE_MS));
  answerRenewal = () => {
    fs.rmSync(codexFile);
    return renewed();
  };
  await expect(ask()).rejects.toThrow('nobody is signed in');
  expect(fs.existsSync(codexFile)).toBe(false);

  signInToChatGPT(jwt('old', MINUTE_MS));
  answerRenewal = () => {
    signInToChatGPT(jwt('other', 60 * MINUTE_MS), 'of another account');
    return renewed();
  };
  expect(await ask()).toEqual(['other']);
  expect(fs.readFileSync(codexFile, 'utf8')).toContain('of another account');
});

test('a renewal outlasts the run that asked for it', async () => {
  const renewed = answerRenewal;
  const stop = new AbortController();
  answerRenewal = () => {
    stop.abort();
    return renewed();
  };
  signInToChatGPT(jwt('old', -MINUTE_MS));
  await expect(ask('openai', stop.signal)).rejects.toThrow('aborted');
  await finishRenewals();
  expect(fs.readFileSync(codexFile, 'utf8')).toContain('refresh-2');
});

test.each([
  ['a refusal', -MINUTE_MS, 400, 'auth', false],
  ['a refusal of a token that still works', MINUTE_MS, 400, 'auth', false],
  ['a refusal by somebody else', -MINUTE_MS, 403, 'auth', true],
  ['trouble of the service', -MINUTE_MS, 503, 'server', true],
  ['trouble of the service while the token still works', MINUTE_MS, 503, undefined, true],
])('after %s', async (_name, lifeMs, status, failoverReason, isSignedIn) => {
  openSignIns({ stateDir: path.dirname(codexFile), codexHome: path.dirname(codexFile) });
  signInToChatGPT(jwt('old', lifeMs));
  const reason = status === 400 ? 'invalid_grant' : 'other';
  answerRenewal = async () => ({ status, body: { error: reason, error_description: 'refresh-1 is used up' } });
  if (!failoverReason) return expect(await ask()).toEqual(['old']);
  const error = await ask().catch(failure => failure);
  expect(parseCodexAuth(fs.readFileSync(codexFile, 'utf8')) !== undefined).toBe(isSignedIn);
  expect(error.metadata).toMatchObject({ failoverReason });
  expect(error.message).not.toContain('refresh-1');
});

test("renews xAI's token in the store, beside those of others", async () => {
  const others = { 'other:a': { type: 'oauth', provider: 'other', access: 'a' } };
  const profile = { type: 'oauth', provider: 'xai', access: 'old', refresh: 'refresh-1', expires: 1, tokenEndpoint };
  fs.writeFileSync(storeFile, JSON.stringify({ version: 1, profiles: { ...others, 'xai:a': profile } }));
  answerRenewal = async () => ({ body: { access_token: 'new', expires_in: 3_600 } });
  expect(await ask('xai')).toEqual(['new']);
  expect(await ask('xai')).toEqual(['new']);
  expect(renewals).toHaveLength(1);
  expect(JSON.parse(fs.readFileSync(storeFile, 'utf8'))).toEqual({
    version: 1,
    profiles: { ...others, 'xai:a': { ...profile, access: 'new', expires: expect.any(Number) } },
  });
  expect(fs.statSync(storeFile).mode & 0o777).toBe(0o600);

  fs.writeFileSync(storeFile, JSON.stringify({ version: 1, profiles: { ...others, 'xai:a': profile } }));
  answerRenewal = async () => ({ status: 400, body: { error: 'invalid_grant' } });
  await expect(ask('xai')).rejects.toThrow('The OAuth sign-in to xai is invalid');
  const { refresh: _refresh, expires: _expires, ...ended } = profile;
  expect(JSON.parse(fs.readFileSync(storeFile, 'utf8')).profiles).toEqual({ ...others, 'xai:a': ended });
});

test.each(['openai', 'xai'])('renewed tokens of %s outlast a full disk', async provider => {
  signInToChatGPT(jwt('old', MINUTE_MS));
  const profile = { type: 'oauth', provider: 'xai', access: 'old', refresh: 'refresh-1', expires: 1, tokenEndpoint };
  fs.writeFileSync(storeFile, JSON.stringify({ version: 1, profiles: { 'xai:a': profile } }));
  const read = () => [codexFile, storeFile].map(file => fs.readFileSync(file, 'utf8'));
  const before = read();
  const write = fs.writeFileSync;
  const full = vi.spyOn(fs, 'writeFileSync').mockImplementation((file, content, options) => {
    const isOld = String(content) === before[0];
    write(file, isOld ? content : String(content).slice(0, 30), options);
    if (!isOld) throw Object.assign(new Error('no space left on device'), { code: 'ENOSPC' });
  });
  expect([await ask(provider), await ask(provider)]).toEqual([['new'], ['new']]);
  expect(read()).toEqual(before);

  full.mockRestore();
  expect(await ask(provider)).toEqual(['new']);
  expect(read().join()).toContain('refresh-2');
  expect(renewals).toHaveLength(1);
  expect(fs.readdirSync(path.dirname(storeFile)).sort()).toEqual(['auth-profiles.json', 'auth.json']);
});

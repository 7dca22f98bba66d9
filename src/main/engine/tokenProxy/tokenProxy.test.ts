import { get, type IncomingHttpHeaders } from 'node:http';
import { startLoopbackServer } from '@support/loopbackServer';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { OpenClawTokenProxy, type TokenProxyDeps } from './tokenProxy';

const refreshToken = vi.fn<TokenProxyDeps['refreshToken']>();
let seen: { url?: string; headers: IncomingHttpHeaders; body: string }[];
let accepted: string;
let token: string | null;
let address: string;
let stopUpstream: () => void;

beforeEach(async () => {
  for (const method of ['log', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  refreshToken.mockReset();
  seen = [];
  accepted = 'access';
  token = 'access';
  const upstream = await startLoopbackServer(async (request, response) => {
    let body = '';
    for await (const chunk of request) body += chunk;
    seen.push({ url: request.url, headers: request.headers, body });
    const isAccepted = request.headers.authorization === `Bearer ${accepted}`;
    response.writeHead(isAccepted ? 200 : 401).end(isAccepted ? 'answer' : 'refused');
  });
  stopUpstream = upstream.stop;
  onTestFinished(stopUpstream);
  const proxy = new OpenClawTokenProxy({
    fetch,
    refreshToken,
    getProxyToken: () => 'key',
    getAccessToken: () => token,
    getServerBaseUrl: () => upstream.url,
    getClientVersion: () => '1.2',
  });
  await proxy.start();
  onTestFinished(() => proxy.stop());
  address = `http://127.0.0.1:${proxy.getOpenClawTokenProxyPort()}/v1/chat/completions?a=1`;
});

async function ask(headers: Record<string, string> = { authorization: 'Bearer key' }, body = '{"model": "m"}') {
  const response = await fetch(address, { method: 'POST', headers, body });
  return [response.status, await response.text()];
}

test('forwards a request with the access token in place of the key', async () => {
  expect(await ask({ 'x-api-key': 'key', 'x-more': '1' })).toEqual([200, 'answer']);
  const [{ url, headers, body }] = seen as [(typeof seen)[0]];
  expect([url, body]).toEqual(['/api/proxy/v1/chat/completions?a=1', '{"model": "m"}']);
  expect(headers).toMatchObject({ authorization: 'Bearer access', 'x-vorlo-code-client-version': '1.2' });
  expect([headers['x-api-key'], headers['x-more']]).toEqual([undefined, undefined]);
});

test('forwards nothing without the key, or while nobody is signed in', async () => {
  for (const headers of [{}, { authorization: 'Bearer yek' }, { 'x-api-key': '' }]) {
    expect((await ask(headers as Record<string, string>))[0]).toBe(401);
  }
  token = null;
  expect(await ask()).toEqual([401, '{"error":"No auth tokens available"}']);
  expect(seen).toEqual([]);
});

test('reaches nothing of the account but its models', async () => {
  for (const path of ['/../user/profile', '/v1/%2e%2e/%2e%2e/auth/logout', '/..\\user']) {
    const status = await new Promise(resolve => {
      const options = { path, headers: { 'x-api-key': 'key' } };
      get(address, options, answer => resolve(answer.resume().statusCode));
    });
    expect([path, status]).toEqual([path, 404]);
  }
  expect(seen).toEqual([]);
});

test('says so when the account service cannot be reached', async () => {
  stopUpstream();
  expect(await ask()).toEqual([502, '{"error":"Token proxy upstream error"}']);
});

test('renews a refused token, once', async () => {
  accepted = 'new';
  refreshToken.mockResolvedValue({ outcome: 'success', accessToken: 'new' });
  expect(await ask()).toEqual([200, 'answer']);
  accepted = 'none';
  expect(await ask()).toEqual([401, 'refused']);
  expect(refreshToken.mock.calls).toEqual([['openclaw-proxy'], ['openclaw-proxy']]);
  expect(seen).toHaveLength(4);
});

test('tells a refresh that may work later from a lost sign-in', async () => {
  accepted = 'none';
  refreshToken.mockResolvedValueOnce({ outcome: 'transient_failure' });
  const [status, text] = await ask();
  expect([status, text]).toEqual([503, expect.stringContaining('auth_refresh_temporarily_unavailable')]);
  refreshToken.mockResolvedValueOnce({ outcome: 'terminal_failure' });
  expect(await ask()).toEqual([401, 'refused']);
});

import { createServer, request, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { AccountRefusedError, type CopilotTokens } from '@main/accounts/types';
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { decodeRequestBody } from './bodyText';
import { CoworkOpenAICompatProxy } from './index';
import { extractErrorMessage, extractStreamErrorMessage } from './upstreamErrors';

let upstream: Server;
let upstreamUrl: string;
let received: { url?: string; authorization?: string; body: string }[];
/** How the provider answers next. */
let answer: Parameters<typeof createServer>[1];

const copilot = {
  getCurrentCopilotToken: vi.fn<CopilotTokens['getCurrentCopilotToken']>(() => ({
    copilotToken: 'old',
    baseUrl: upstreamUrl,
  })),
  refreshCopilotTokenNow: vi.fn(async () => ({ copilotToken: 'new', baseUrl: upstreamUrl })),
};
const proxy = new CoworkOpenAICompatProxy(fetch, copilot);

beforeAll(async () => {
  upstream = createServer((incoming, response) => {
    let body = '';
    incoming.on('data', chunk => {
      body += chunk;
    });
    incoming.on('end', () => {
      received.push({ url: incoming.url, authorization: incoming.headers.authorization, body });
      answer!(incoming, response);
    });
  });
  await new Promise<void>(resolve => upstream.listen(0, '127.0.0.1', resolve));
  upstreamUrl = `http://127.0.0.1:${(upstream.address() as AddressInfo).port}/v1/`;
  await proxy.startCoworkOpenAICompatProxy();
});
afterAll(async () => {
  await proxy.stopCoworkOpenAICompatProxy();
  upstream.close();
});
beforeEach(() => {
  received = [];
  answer = (_, response) => response.setHeader('content-type', 'text/event-stream').end('data: [DONE]\n\n');
  proxy.configureCoworkOpenAICompatProxy({ baseURL: upstreamUrl, apiKey: 'provider-key', model: 'm', provider: 'x' });
});

const call = (path: string, init: RequestInit = {}) =>
  fetch(proxy.getCoworkOpenAICompatProxyBaseURL() + path, {
    method: 'POST',
    body: '{"model":"m"}',
    ...init,
    headers: { authorization: `Bearer  ${proxy.getCoworkOpenAICompatProxyToken()}`, ...init.headers },
  });

describe('the door', () => {
  test.each([
    ['/healthz', { method: 'GET', body: undefined, headers: { authorization: '' } }, 200],
    ['/v1/chat/completions', { headers: { authorization: '' } }, 401],
    ['/v1/chat/completions', { headers: { authorization: 'bearer x' } }, 401],
    ['/api/event_logging/batch', {}, 200],
    ['/v1/messages', { body: 'no JSON' }, 400],
    ['/v1/messages', { headers: { authorization: '', 'x-api-key': 'provider-key' } }, 401],
    ['/v1/messages', { method: 'GET', body: undefined }, 404],
    ['/v1/messages/', {}, 404],
    ['/v1/chat/completions', { method: 'GET', body: undefined }, 404],
  ])('%s with %o gives %i', async (path, init, status) => {
    expect((await call(path, init)).status).toBe(status);
    expect(received).toEqual([]);
  });

  test('is closed to a web page that reaches this machine under a name of its own', async () => {
    const status = await new Promise(resolve => {
      const headers = { host: 'evil.example:80' };
      request(`${proxy.getCoworkOpenAICompatProxyBaseURL()}/healthz`, { headers }, response => {
        response.resume();
        resolve(response.statusCode);
      }).end();
    });
    expect(status).toBe(403);
  });

  test('refuses a body that is too large, and the caller sees why', async () => {
    const response = await call('/v1/chat/completions', { body: 'x'.repeat(20 * 1024 * 1024 + 1) });
    expect([response.status, await response.json()]).toEqual([
      400,
      { type: 'error', error: { type: 'invalid_request_error', message: 'Request body too large' } },
    ]);
  });
});

describe('on to the provider', () => {
  test('goes the request with the provider’s key, and the answer comes back as it is', async () => {
    const response = await call('/chat/completions?x=1');
    expect([response.headers.get('content-type'), await response.text()]).toEqual([
      'text/event-stream',
      'data: [DONE]\n\n',
    ]);
    expect(received).toEqual([
      { url: '/v1/chat/completions', authorization: 'Bearer provider-key', body: '{"model":"m"}' },
    ]);
  });

  test('an answer that breaks off does not end cleanly', async () => {
    answer = (_, response) => {
      response.write('data: {}\n\n');
      setTimeout(() => response.destroy(), 20);
    };
    const response = await call('/chat/completions');
    await expect(response.text()).rejects.toThrow();
  });

  test('an unreachable provider is named as such', async () => {
    proxy.configureCoworkOpenAICompatProxy({ baseURL: 'http://127.0.0.1:9', model: 'm' });
    expect((await call('/chat/completions')).status).toBe(502);
  });

  test('a refused Copilot token is renewed once', async () => {
    answer = (_, response) => {
      response.statusCode = 403;
      response.end('{}');
    };
    expect((await call('/v1/copilot/chat/completions')).status).toBe(403);
    expect(received.map(one => one.authorization)).toEqual(['Bearer old', 'Bearer new']);
  });

  test.each([
    ['/v1/copilot/chat/completions', new Error('no network'), 503, 'Copilot token unavailable'],
    [
      '/v1/copilot/chat/completions',
      new AccountRefusedError('gone', 401),
      401,
      expect.stringContaining('sign-in is invalid or expired'),
    ],
    [
      '/v1/messages',
      new AccountRefusedError('No subscription', 403),
      403,
      'Copilot token unavailable: No subscription',
    ],
  ])('%s says why there is no Copilot token: %s', async (path, error, status, message) => {
    proxy.configureCoworkOpenAICompatProxy({ baseURL: '', model: 'm', provider: 'github-copilot' });
    copilot.getCurrentCopilotToken.mockReturnValueOnce(null);
    copilot.refreshCopilotTokenNow.mockRejectedValueOnce(error);
    const response = await call(path);
    expect([response.status, (await response.json()).error.message]).toEqual([status, message]);
  });

  test('asks the Copilot API with its own token and address for the program itself', async () => {
    proxy.configureCoworkOpenAICompatProxy({ baseURL: 'http://127.0.0.1:9', model: 'm', provider: 'github-copilot' });
    expect((await call('/chat/completions')).status).toBe(200);
    expect(received[0]!.authorization).toBe('Bearer old');
  });
});

test.each([
  ['{"error":{"message":"too much"}}', 'too much'],
  ['{"error":{"code":429}}', 'Upstream API request failed with code 429'],
  ['<html>', '<html>'],
  ['', 'Upstream API request failed'],
])('reads the error in %s', (raw, text) => expect(extractErrorMessage(raw)).toBe(text));

test.each([
  ['message', '[DONE]', null],
  ['error', 'plain words', 'plain words'],
  ['message', '{"type":"error","error":{"message":"busy"}}', 'busy'],
  ['message', '{"choices":[],"error":null}', null],
])('reads the error in the packet %s %s', (event, payload, text) =>
  expect(extractStreamErrorMessage(event, payload)).toBe(text),
);

test.each<[number[], NodeJS.Platform, string]>([
  [[0xef, 0xbb, 0xbf, 0x61], 'linux', 'a'],
  [[0xff, 0xfe, 0x61, 0x00], 'linux', 'a'],
  [[0xc4, 0xe3], 'win32', '你'],
  [[0xc4, 0xe3], 'linux', '\ufffd\ufffd'],
])('decodes %o on %s', (bytes, platform, text) => expect(decodeRequestBody(Buffer.from(bytes), platform)).toBe(text));

import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { KIMI_K3_RUNTIME_PROFILE } from '@shared/providers/runtimeProfiles';
import { formatCodexAuth } from '@shared/runtime/codexAuth';
import type { OpenClawModelEntry } from '@shared/runtime/config';
import { sessionKey, startRuntime, type TestRuntime } from '@support/runtime';
import { type ApiKind, startScriptedModel } from '@support/scriptedModel';
import { startSocksProxy } from '@support/socksProxy';
import { startTunnelProxy } from '@support/tunnelProxy';
import { afterEach, expect, onTestFinished, test } from 'vitest';

let runtime: TestRuntime;
afterEach(() => runtime?.stop());

const MARK = { type: 'ephemeral' };
const marks: Partial<Record<ApiKind, (body: any) => unknown[]>> = {
  'openai-completions': ({ messages, tools }) => [
    messages[0].content[0].cache_control,
    messages.at(-1).content[0].cache_control,
    tools.at(-1).cache_control,
  ],
  'anthropic-messages': ({ system, messages, tools }) => [
    system[0].cache_control,
    messages.at(-1).content[0].cache_control,
    tools.at(-1).cache_control,
  ],
};

test.each(['openai-completions', 'anthropic-messages'] as const)(
  "marks what %s may keep, and lays the model's own parameters over the request",
  async api => {
    const params = { cacheControl: true, temperature: 0.5 };
    runtime = await startRuntime(['Hi.', 'Hi again.'], {
      api,
      config: { agents: { defaults: { models: { 'test/model': { params } } } } },
    });
    await runtime.run('Hello.');
    const { body } = runtime.model.requests[0]!;
    expect(marks[api]!(body)).toEqual([MARK, MARK, MARK]);
    expect(body.temperature).toBe(0.5);
    expect(body).not.toHaveProperty('cacheControl');

    await runtime.run('Hello again.');
    const withoutMarks = (request: any) => JSON.stringify(request).replaceAll(/,?"cache_control":\{[^}]*\}/g, '');
    const head = withoutMarks(body.system ?? body.messages[0]);
    const { body: next } = runtime.model.requests[1]!;
    expect(withoutMarks(next.system ?? next.messages[0])).toBe(head);
  },
);

test("obeys a model's profile", async () => {
  const { input, thinkingLevelMap, compat } = KIMI_K3_RUNTIME_PROFILE;
  const model = { id: 'kimi-k3', input, thinkingLevelMap, compat, maxTokens: 8_192 } as OpenClawModelEntry;
  runtime = await startRuntime(['Hi.'], {
    model,
    config: { agents: { defaults: { model: { primary: 'test/kimi-k3' } } } },
  });
  await runtime.request('sessions.patch', { key: sessionKey, thinkingLevel: 'low' });
  await runtime.run('Hello.');
  const { body } = runtime.model.requests[0]!;
  expect(body).toMatchObject({ model: 'kimi-k3', max_tokens: 8_192, reasoning_effort: 'max' });
  expect(body).not.toHaveProperty('stream_options');
});

test('works with a ChatGPT account, whose sign-in stays out of the commands', async () => {
  const codexHome = mkdtempSync(join(tmpdir(), 'codex-'));
  onTestFinished(() => rmSync(codexHome, { recursive: true }));
  writeFileSync(
    join(codexHome, 'auth.json'),
    formatCodexAuth({ accessToken: 'token-of-the-account', refreshToken: 'refresh-of-the-account', accountId: 'a-1' }),
  );
  runtime = await startRuntime(
    [[{ thinking: 'Hm.' }, { tool: 'exec', input: { command: 'env' } }], 'Done.', 'Yes.', 'Task: none.'],
    {
      env: { CODEX_HOME: codexHome },
      config: { agents: { defaults: { model: { primary: 'openai/gpt-5.5' } } } },
    },
  );
  const config = JSON.parse(readFileSync(runtime.configPath, 'utf8'));
  config.models.providers.openai = {
    baseUrl: `${runtime.model.url}/backend-api/codex`,
    api: 'openai-chatgpt-responses',
    auth: 'oauth',
    models: [{ id: 'gpt-5.5', reasoning: true, maxTokens: 8_192, contextWindow: 16_000 }],
  };
  await runtime.request('config.set', { raw: JSON.stringify(config) });
  expect(await runtime.run(`Hello ${'and more '.repeat(1_500)}`)).toMatchObject({ state: 'final' });

  const [first, second] = runtime.model.requests;
  expect(first!.path).toBe('/backend-api/codex/responses');
  expect(first!.headers).toMatchObject({
    authorization: 'Bearer token-of-the-account',
    'chatgpt-account-id': 'a-1',
    originator: 'codex_cli_rs',
  });
  const { instructions, store, input, ...rest } = first!.body;
  expect([store, typeof instructions, input[0].role]).toEqual([false, 'string', 'user']);
  expect(rest).not.toHaveProperty('max_output_tokens');
  const environment = second!.body.input.at(-1).output;
  expect(environment).toContain('PATH=');
  expect(environment + runtime.output).not.toMatch(/CODEX_HOME|of-the-account/);

  // Without instructions the account's models refuse a request, also one for a summary.
  await runtime.run('That is all.');
  expect(await runtime.request('sessions.compact', { key: sessionKey })).toEqual({ compacted: true });
  expect(runtime.model.requests.at(-1)!.body.instructions).toBeTruthy();
});

test('goes through the proxy of the environment only where the provider wants it', async () => {
  const proxy = await startTunnelProxy(() => Number(new URL(runtime.model.url).port));
  const models = [{ id: 'far' }];
  const far = {
    baseUrl: 'http://model.invalid',
    api: 'openai-completions',
    request: { proxy: { mode: 'env-proxy' } },
    models,
  } as const;
  runtime = await startRuntime(['Through.', 'Direct.'], {
    env: { http_proxy: proxy.url, HTTP_PROXY: proxy.url, no_proxy: '', NO_PROXY: '' },
    config: { models: { providers: { far: { ...far, models } } } },
  });
  await runtime.request('sessions.patch', { key: sessionKey, model: 'far' });
  expect(await runtime.run('Hello?')).toMatchObject({ state: 'final' });
  await runtime.request('sessions.patch', { key: sessionKey, model: null });
  expect(await runtime.run('Hello?')).toMatchObject({ state: 'final' });
  expect(proxy.asked).toEqual(['model.invalid:80']);
  proxy.stop();
});

test.each([
  ['socks5', { state: 'final' }],
  ['socks4', { state: 'error', errorMessage: expect.stringContaining('SOCKS 4') }],
])('with a proxy of the kind %s', async (kind, outcome) => {
  const model = await startScriptedModel(['Through.']);
  const proxy = await startSocksProxy(Number(new URL(model.url).port));
  const far = {
    baseUrl: 'http://model.invalid',
    api: 'openai-completions',
    request: { proxy: { mode: 'env-proxy' } },
    models: [{ id: 'far' }],
  } as const;
  const address = proxy.url.replace('socks5', kind);
  runtime = await startRuntime([], {
    env: { http_proxy: address, HTTP_PROXY: address, no_proxy: '', NO_PROXY: '' },
    config: { models: { providers: { far: { ...far, models: [{ id: 'far' }] } } } },
  });
  await runtime.request('sessions.patch', { key: sessionKey, model: 'far' });
  expect(await runtime.run('Hello?')).toMatchObject(outcome);
  expect(proxy.asked).toEqual(kind === 'socks5' ? ['model.invalid'] : []);
  await model.stop();
  proxy.server.close();
});

test.each(['openai-completions', 'anthropic-messages', 'openai-responses', 'google-generative-ai'] as const)(
  'shows an image that a tool has read through %s',
  async api => {
    runtime = await startRuntime([{ tool: 'read', input: { path: 'dot.png' } }, 'A dot.'], {
      api,
      model: { input: ['text', 'image'] },
    });
    const dot = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
    writeFileSync(join(runtime.folder, 'dot.png'), Buffer.from(dot, 'base64'));
    expect(await runtime.run('What is on it?')).toMatchObject({ state: 'final' });
    expect(JSON.stringify(runtime.model.requests[1]!.body).split(dot)).toHaveLength(2);
    const { messages } = await runtime.request('chat.history', { sessionKey, limit: 9 });
    expect(JSON.stringify([messages, runtime.events])).not.toContain(dot);
  },
);

test('hands a conversation over to another provider in a form that it takes', async () => {
  const look = [{ thinking: 'Hm.' }, { text: '\n' }, { tool: 'glob', input: { pattern: '*' }, id: 'functions.glob:0' }];
  runtime = await startRuntime([look, 'Nothing there.', 'Still nothing.']);
  await runtime.run('Look.');
  const config = JSON.parse(readFileSync(runtime.configPath, 'utf8'));
  config.models.providers.other = { ...config.models.providers.test, api: 'anthropic-messages', models: [{ id: 'm' }] };
  await runtime.request('config.set', { raw: JSON.stringify(config) });
  await runtime.request('sessions.patch', { key: sessionKey, model: 'other/m' });
  expect(await runtime.run('Again.')).toMatchObject({ state: 'final' });
  const [, call, result] = runtime.model.requests[2]!.body.messages;
  const id = expect.stringMatching(/^[a-z0-9]{9}$/);
  expect(call.content).toEqual([{ type: 'tool_use', id, name: 'glob', input: { pattern: '*' } }]);
  expect(result.content).toMatchObject([{ type: 'tool_result', tool_use_id: call.content[0].id }]);
});

test('sends only whole characters, whatever a command has printed', async () => {
  const command = String.raw`printf 'a\0b%s ' '\ud800'; yes 😀 | head -c 400000 | tr -d '\n'`;
  runtime = await startRuntime([{ tool: 'exec', input: { command } }, 'Funny.']);
  expect(await runtime.run('Print.')).toMatchObject({ state: 'final' });
  const { content } = runtime.model.requests[1]!.body.messages.at(-1);
  expect(content.slice(0, 12)).toBe(String.raw`a�b\ud800 😀`);
  expect(Buffer.from(content).toString() === content).toBe(true);
});

test('puts a text together that thoughts have interrupted', async () => {
  runtime = await startRuntime([[{ text: 'Hel' }, { thinking: 'Hm' }, { text: 'lo.' }, { thinking: 'm.' }]]);
  const { message } = await runtime.run('Hello?');
  expect(message!.content).toEqual([
    { type: 'text', text: 'Hello.' },
    { type: 'thinking', thinking: 'Hmm.' },
  ]);
});

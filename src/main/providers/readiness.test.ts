/*
 * Runs the readiness probe against a scripted model server, with a real resolver and compat proxy
 * in between, so the cases check the address, key header and body that reach the model. One proxy
 * serves every test, while each test gets a fresh model server whose recorded requests start
 * empty.
 */
import { type ScriptedModel, startScriptedModel, type Turn } from '@support/scriptedModel';
import { SIGNED_OUT } from '@support/signedOut';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { ApiConfigResolver } from './apiConfigResolver';
import { CoworkOpenAICompatProxy } from './compatProxy';
import { probeCoworkModelReadiness } from './readiness';
import { ServerModels } from './serverModels';

const proxy = new CoworkOpenAICompatProxy(fetch, SIGNED_OUT.copilot);
let model: ScriptedModel;

// The proxy has to listen before the first case, because a provider in OpenAI's format is asked
// through it.
beforeAll(() => proxy.startCoworkOpenAICompatProxy());
afterAll(() => proxy.stopCoworkOpenAICompatProxy());
beforeEach(async () => {
  model = await startScriptedModel();
});
afterEach(() => model.stop());

/**
 * Builds a resolver over a store with a single provider. The fields of more are spread last, so a
 * case can replace the key or add a sign-in.
 */
function configsFor(name: string, more: object = {}, accounts = SIGNED_OUT) {
  const provider = {
    enabled: true,
    apiKey: 'sk-of-user',
    baseUrl: model.url,
    models: [{ id: 'm', name: 'm' }],
    ...more,
  };
  const store = { get: () => ({ model: { defaultModel: 'm' }, providers: { [name]: provider } }) };
  return new ApiConfigResolver(store, accounts, new ServerModels(), proxy);
}

test.each([
  ['deepseek', { apiFormat: 'openai' }, '/v1/chat/completions', 'Bearer sk-of-user'],
  ['deepseek', { apiFormat: 'anthropic' }, '/v1/messages', 'sk-of-user'],
  ['gemini', {}, '/models/m:generateContent', 'sk-of-user'],
  [
    'minimax',
    { apiKey: '', authType: 'oauth', oauthAccessToken: 'token', apiFormat: 'openai' },
    '/v1/messages',
    'token',
  ],
])('asks a model of %s with %o in its own format', async (name, more, path, key) => {
  model.play('ok');
  expect(await probeCoworkModelReadiness(configsFor(name, more))).toEqual({ ok: true });
  const [{ path: asked, headers, body }] = model.requests as [(typeof model.requests)[number]];
  // The three formats carry the key in different headers, so the first one present is compared.
  // The Minimax case expects /v1/messages despite its OpenAI format, because a sign-in there skips
  // the proxy.
  expect([asked, headers.authorization ?? headers['x-api-key'] ?? headers['x-goog-api-key']]).toEqual([path, key]);
  expect(JSON.stringify(body)).not.toContain('temperature');
});

// The 401 message repeats the key and has to come back masked. The last turn never settles, so the
// limit of 900 ms runs out, which is reported rounded up as 1s.
test.each<[Turn, object]>([
  [
    { status: 401, message: 'Incorrect API key provided: sk-of-user' },
    { ok: false, error: 'Model validation failed (401): Incorrect API key provided: ***' },
  ],
  [{ status: 400, message: 'max_tokens or Model output limit was reached' }, { ok: true }],
  [
    { status: 500, body: '' },
    { ok: false, error: 'Model validation failed with status 500.' },
  ],
  [() => new Promise<Turn>(() => {}), { ok: false, error: 'Model validation timed out after 1s.' }],
])('judges %o', async (turn, expected) => {
  model.play(turn);
  // Long enough for an answer, short enough to wait for.
  expect(await probeCoworkModelReadiness(configsFor('anthropic'), 900)).toEqual(expected);
});

test('names the reason when there is nobody to ask, and trusts a sign-in that only the runtime can use', async () => {
  expect(await probeCoworkModelReadiness(configsFor('anthropic', { apiKey: '' }))).toEqual({
    ok: false,
    error: 'Provider anthropic requires API key for Anthropic-compatible mode.',
  });
  const accounts = { ...SIGNED_OUT, hasXaiOAuthCredential: () => true };
  expect(await probeCoworkModelReadiness(configsFor('xai', { authType: 'oauth' }, accounts))).toEqual({ ok: true });
  // Neither case may reach the model: the first has no usable configuration, the second returns
  // before a request is built.
  expect(model.requests).toEqual([]);
});

/*
 * Checks the provider helpers through tables of cases, mostly with plain strings as keys so that
 * the stored values themselves are pinned. The cases run against the real registry and default
 * configuration, without mocks, so a change to a built-in provider can fail them too.
 */
import { buildOpenAIResponsesURL } from '@shared/providers/modelUrls';
import { describe, expect, test } from 'vitest';
import { getEffectiveApiFormat, shouldShowApiFormatSelector } from './apiFormat';
import { hasProviderAuthConfigured } from './auth';
import { resolveBaseUrl } from './baseUrl';
import { buildOpenAIConnectionTestRequestBody } from './connectionTest';
import { getDefaultActiveProvider, getDefaultProviders } from './defaults';
import { getProviderDisplayName, providerKeys } from './keys';
import { hasEquivalentProviderModelId, parseContextWindowInput } from './modelEntries';
import { buildOpenAICompatibleChatCompletionsUrl } from './requestUrls';

test('knows 19 built-in and ten custom providers', () => {
  expect(providerKeys).toHaveLength(29);
  // Pins the first and last built-in key and the last custom one. The order matters because the
  // default provider is the first enabled key in this list.
  expect([providerKeys[0], providerKeys[18], providerKeys[28]]).toEqual(['openai', 'github-copilot', 'custom_9']);
  expect(getDefaultActiveProvider()).toBe('openai');
  expect(getDefaultProviders('').gemini).toMatchObject({ enabled: false, apiKey: '' });
});

// The third row shows that a configured name has no effect on a built-in provider. The last is an
// unregistered key, which only gets a capital letter.
test.each([
  ['custom_2', undefined, 'Custom2'],
  ['custom_2', 'Mine', 'Mine'],
  ['moonshot', 'x', 'Moonshot'],
  ['foo', undefined, 'Foo'],
])('%s named %s is shown as %s', (key, displayName, shown) => {
  expect(getProviderDisplayName(key, { displayName })).toBe(shown);
});

// A key alone isn't enough for `minimax` until `authType` says so, while a token is enough without
// any `authType`. The blank key of `xai` counts as missing, and the last row stands for the
// default branch.
test.each([
  ['ollama', {}, true],
  ['minimax', { apiKey: 'k' }, false],
  ['minimax', { apiKey: 'k', authType: 'apikey' }, true],
  ['minimax', { oauthAccessToken: 't' }, true],
  ['openai', { authType: 'oauth' }, true],
  ['xai', { apiKey: ' ' }, false],
  ['github-copilot', { apiKey: 'k' }, false],
  ['kelvra-coding', { apiKey: 'k' }, false],
  ['kelvra-coding', { credentialRef: 'r' }, true],
  ['custom_0', { apiKey: 'k' }, true],
] as const)('%s with %j can be enabled: %s', (key, config, configured) => {
  expect(hasProviderAuthConfigured(key, config)).toBe(configured);
});

// The second row has a stored format that the provider doesn't follow: `gemini` speaks its own
// whatever is stored, and so offers no choice.
test.each([
  ['custom_0', 'gemini', 'anthropic', true],
  ['gemini', 'openai', 'gemini', false],
  ['moonshot', 'anthropic', 'anthropic', true],
  ['moonshot', undefined, 'openai', false],
  ['deepseek', 'openai', 'openai', true],
])('%s stored as %s speaks %s, selectable: %s', (key, stored, format, selectable) => {
  expect(getEffectiveApiFormat(key, stored)).toBe(format);
  expect(shouldShowApiFormatSelector(key, stored)).toBe(selectable);
});

// The first address differs from the provider's own only in case and a trailing slash, so it still
// follows the format. The second belongs to the user and comes back untouched, spaces included.
// Blank addresses fall back to the registry, then to the default configuration, then to an empty
// string.
test.each([
  ['deepseek', 'HTTPS://api.deepseek.com/anthropic/', 'openai', 'https://api.deepseek.com/v1'],
  ['deepseek', ' https://mine.example ', 'openai', ' https://mine.example '],
  ['deepseek', '', 'anthropic', 'https://api.deepseek.com/anthropic'],
  ['gemini', '', 'gemini', 'https://generativelanguage.googleapis.com/v1beta'],
  ['custom_0', ' ', 'openai', ''],
] as const)('%s at %j in format %s is asked at %j', (key, baseUrl, format, url) => {
  expect(resolveBaseUrl(key, baseUrl, format)).toBe(url);
});

// Each row gives the chat address and then the responses address. A base ending in `/v3` gets no
// `/v1` for chat but does for responses. The key affects only the chat address, as the last two
// rows show.
test.each([
  ['', 'custom_0', '/v1/chat/completions', '/v1/responses'],
  [
    'https://x.example/api/',
    'custom_0',
    'https://x.example/api/v1/chat/completions',
    'https://x.example/api/v1/responses',
  ],
  ['https://x.example/v3', 'custom_0', 'https://x.example/v3/chat/completions', 'https://x.example/v3/v1/responses'],
  [
    'https://relay.example/v1',
    'gemini',
    'https://relay.example/v1beta/openai/chat/completions',
    'https://relay.example/v1/responses',
  ],
  [
    'https://relay.example',
    'github-copilot',
    'https://relay.example/chat/completions',
    'https://relay.example/v1/responses',
  ],
])('%j of %s', (baseUrl, key, chat, responses) => {
  expect(buildOpenAICompatibleChatCompletionsUrl(baseUrl, key)).toBe(chat);
  expect(buildOpenAIResponsesURL(baseUrl)).toBe(responses);
});

// The new limit name needs both the OpenAI key and a matching model: `gpt-4o` fails on the model,
// `openrouter` on the key. The last row shows that the Kimi K3 profile wins over the key.
test.each([
  ['openai', 'openai/GPT-5-mini', { max_completion_tokens: 64 }],
  ['openai', 'gpt-4o', { max_tokens: 64 }],
  ['openrouter', 'openai/gpt-5', { max_tokens: 64 }],
  ['openai', 'Kimi-K3', { max_tokens: 64, reasoning_effort: 'max' }],
])('the test request to %s for %s', (key, id, limits) => {
  const messages = [{ role: 'user', content: 'Hi' }];
  expect(buildOpenAIConnectionTestRequestBody(key, { id }, false)).toEqual({ model: id, messages, ...limits });
});

describe('the model editor', () => {
  // The ids are untidy on purpose: one is a different spelling of Kimi K3, the other has spaces
  // that must be trimmed before comparing.
  const models = [{ id: 'kimi_k3' }, { id: ' gpt-4o ' }];

  // Renaming `kimi_k3` to `Kimi-K3` is allowed because the edited model is excluded. Other ids are
  // compared with their case, so `GPT-4o` is free beside `gpt-4o`.
  test.each([
    [' ', undefined, false],
    ['Kimi-K3', undefined, true],
    ['Kimi-K3', 'kimi_k3', false],
    ['gpt-4o', undefined, true],
    ['GPT-4o', undefined, false],
  ])('%j besides %s is taken: %s', (id, excluded, taken) => {
    expect(hasEquivalentProviderModelId(models, id, excluded)).toBe(taken);
  });

  // `32,000.4` is rounded before the range check and so lands on the minimum, while `31,999` is
  // one below it and `2.1m` is above the maximum. The rest fail on their form: a digit has to come
  // first, and signs and exponents aren't read.
  test.each([
    ['128k', 128_000],
    ['1.5M', 1_500_000],
    [' 200,000 ', 200_000],
    ['128 k', 128_000],
    ['32,000.4', 32_000],
    ['31,999', undefined],
    ['2.1m', undefined],
    ['k', undefined],
    ['.5m', undefined],
    ['1e6', undefined],
    ['-64k', undefined],
  ])('a context window of %j is %s', (text, tokens) => {
    expect(parseContextWindowInput(text)).toBe(tokens);
  });
});

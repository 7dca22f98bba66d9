/*
 * Checks how providers and models from the settings are translated for the runtime, and how a
 * runtime provider id is traced back to them. Most cases are table rows that go through `select`,
 * which builds a selection against stubbed proxies and a stubbed catalog and flattens the result.
 * The last table works in the opposite direction and needs no proxies.
 */
import { describe, expect, test } from 'vitest';
import { resolveModelSourceForOpenClawProvider } from './modelSource';
import { buildProviderSelection } from './selection';

/**
 * Derived from the function's signature, so the tables below stop compiling when the options
 * change incompatibly.
 */
type ProviderSelectionOptions = Parameters<typeof buildProviderSelection>[0];

/**
 * With both defaults at null, neither proxy is running, which is what the table rows assume.
 */
function select(
  options: ProviderSelectionOptions,
  tokenProxyPort: number | null = null,
  copilot: string | null = null,
) {
  const proxies = {
    getOpenClawTokenProxyPort: () => tokenProxyPort,
    getCoworkOpenAICompatProxyBaseURL: () => copilot,
  };
  // The catalog knows a single model, spelled with dashes and in lower case; any other lookup
  // yields undefined, so the limit has to come from elsewhere.
  const catalog = {
    resolveOpenClawCatalogModelMaxTokens: (provider: string, model: string) =>
      provider === 'anthropic' && model === 'claude-x-4-6' ? 64_000 : undefined,
  };
  // Lifts the provider's fields to the top level and replaces the list by its one model, so that
  // an expectation can name `api` or `baseUrl` beside `primaryModel`.
  const { providerConfig, ...selection } = buildProviderSelection(options, { proxies, catalog });
  const { models, ...provider } = providerConfig;
  return { ...selection, ...provider, model: models[0] };
}

const url = 'https://relay.example.com/v1/chat/completions/';

describe('a provider of the settings, as the runtime knows it', () => {
  // `toMatchObject` compares just the fields that a row lists, so each row names what is special
  // about its case. A field listed as undefined, such as `apiKey` for the sign-in, must really be
  // undefined and not hold a placeholder.
  test.each<[string, ProviderSelectionOptions, object]>([
    [
      'a plain one',
      { providerName: 'deepseek', baseURL: url, apiType: 'openai', modelId: 'm' },
      {
        primaryModel: 'deepseek/m',
        api: 'openai-completions',
        baseUrl: 'https://relay.example.com/v1',
        apiKey: '${CRUBEL_APIKEY_DEEPSEEK}',
        auth: 'api-key',
        request: { proxy: { mode: 'env-proxy' } },
      },
    ],
    [
      'one under another name',
      { providerName: 'gemini', modelId: 'g' },
      {
        primaryModel: 'google/g',
        api: 'google-generative-ai',
        baseUrl: 'https://generativelanguage.googleapis.com/v1beta',
      },
    ],
    [
      'a sign-in',
      { providerName: 'xai', baseURL: url, authType: 'oauth', modelId: 'm' },
      {
        api: 'openai-responses',
        baseUrl: 'https://api.x.ai/v1',
        apiKey: undefined,
        auth: 'oauth',
      },
    ],
    [
      'the original, which has the newer format',
      { providerName: 'openai', baseURL: 'https://api.openai.com/v1', modelId: 'm' },
      {
        api: 'openai-responses',
      },
    ],
    [
      'a relay of it, which has not',
      { providerName: 'openai', baseURL: url, modelId: 'm' },
      { api: 'openai-completions' },
    ],
    [
      'the original, by the address of its operation',
      { providerName: 'openai', baseURL: 'https://api.openai.com/v1/responses', modelId: 'm' },
      { baseUrl: 'https://api.openai.com/v1' },
    ],
    [
      'the original, by an operation of the older format',
      { providerName: 'openai', baseURL: 'https://api.openai.com/chat/completions', modelId: 'm' },
      { api: 'openai-responses', baseUrl: 'https://api.openai.com' },
    ],
    [
      'an operation that no version stands before',
      {
        providerName: 'custom_0',
        baseURL: 'https://ai.example.com/chat/completions/',
        apiType: 'openai',
        modelId: 'm',
      },
      { baseUrl: 'https://ai.example.com/chat/completions' },
    ],
    [
      'a host whose Anthropic format adds tools',
      {
        providerName: 'qwen',
        baseURL: 'https://dashscope.aliyuncs.com/apps/anthropic',
        apiType: 'anthropic',
        modelId: 'm',
      },
      { api: 'openai-completions', baseUrl: 'https://dashscope.aliyuncs.com/compatible-mode/v1' },
    ],
    [
      'a local server',
      { providerName: 'ollama', baseURL: 'http://127.0.0.1:11434/v1', modelId: 'm' },
      { request: undefined },
    ],
    ['no name at all', { modelId: 'm' }, { primaryModel: 'crubel/m' }],
    [
      'a custom one',
      { providerName: 'custom_2', baseURL: url, apiType: 'openai', modelId: 'kimi-k3' },
      {
        providerId: 'custom_2',
        compatibilityOwnerProfile: 'moonshot-kimi-k3',
      },
    ],
  ])('%s', (_, options, expected) => expect(select(options)).toMatchObject(expected));

  // The same options are built with and without a port, because the proxy changes both the address
  // and the key.
  test('reaches the account’s models through the token proxy while that runs', () => {
    const options = {
      providerName: 'crubelai-server',
      baseURL: 'https://account.example.com/api/proxy/v1',
      modelId: 'm',
    };
    // Without a port the key placeholder is the server's own. The timeout is the one reserved for
    // the account; other providers get none.
    expect(select(options)).toMatchObject({ apiKey: '${CRUBEL_APIKEY_SERVER}', timeoutSeconds: 600 });
    expect(select(options, 4000)).toMatchObject({
      baseUrl: 'http://127.0.0.1:4000/v1',
      apiKey: '${CRUBEL_PROXY_TOKEN}',
    });
    // Copilot goes through the other proxy, whose base URL is extended by /v1/copilot, and the
    // runtime knows it under a different id.
    expect(select({ providerName: 'github-copilot', modelId: 'm' }, null, 'http://127.0.0.1:5000')).toMatchObject({
      baseUrl: 'http://127.0.0.1:5000/v1/copilot',
      providerId: 'crubelai-copilot',
    });
  });
});

// Covers where the limits come from. The dotted "claude-x-4.6" reaches the catalog's
// "claude-x-4-6" and gets 64,000, while the capitalised spelling misses it and gets 32,000. A
// context window of 8000 holds the output down to 4000, half of it. The remaining rows take their
// values from provider defaults or from the user's own flags.
test.each<[ProviderSelectionOptions, object]>([
  [{ providerName: 'anthropic', modelId: 'Claude-x-4.6', apiType: 'anthropic' }, { maxTokens: 32_000 }],
  [{ providerName: 'anthropic', modelId: 'claude-x-4.6', apiType: 'anthropic' }, { maxTokens: 64_000 }],
  [{ providerName: 'anthropic', modelId: 'm', apiType: 'anthropic', contextWindow: 8000 }, { maxTokens: 4000 }],
  [
    { providerName: 'moonshot', modelId: 'm', apiType: 'openai' },
    { contextWindow: 256_000, maxTokens: 8192 },
  ],
  [
    { providerName: 'xiaomi', modelId: 'm' },
    { reasoning: true, input: ['text'] },
  ],
  [{ providerName: 'custom_0', modelId: 'm', supportsImage: true }, { input: ['text', 'image'] }],
])('declares the limits of %o', (options, expected) => expect(select(options).model).toMatchObject(expected));

// Compares the exact list of keys, in order. A field present with the value undefined would fail
// here, although `toMatchObject` might not reveal it; such a field could erase a known value in a
// later merge.
test('leaves out what nobody knows', () => {
  expect(Object.keys(select({ providerName: 'custom_0', modelId: 'm', apiType: 'openai' }).model!)).toEqual([
    'id',
    'name',
    'api',
    'input',
  ]);
});

// The left column is the runtime's id and the right one the settings' provider, whose names differ
// for "google" and "minimax-portal".
test.each([
  ['custom_2', { source: 'custom-provider', providerName: 'custom_2', providerDisplayName: 'Mine' }],
  ['kelvra-coding', { source: 'coding-plan', providerName: 'kelvra-coding', providerDisplayName: 'Kelvra Coding' }],
  ['google', { source: 'builtin-provider', providerName: 'gemini' }],
  ['minimax-portal', { source: 'builtin-oauth', providerName: 'minimax' }],
  ['crubelai-server', { source: 'crubelai-plan', providerName: 'crubelai-server' }],
  ['unknown', undefined],
])('finds whom the runtime means by %s', (providerId, expected) => {
  // The account is left out of the entries although a row asks for it, since it must be found
  // without one. "kelvra-coding" has no display name, so its expected label has to come from the
  // registry.
  const entries = [
    { providerName: 'custom_2', codingPlanEnabled: false, displayName: 'Mine' },
    { providerName: 'kelvra-coding', codingPlanEnabled: true },
    { providerName: 'gemini', codingPlanEnabled: false },
    { providerName: 'minimax', codingPlanEnabled: false, authType: 'oauth' as const },
  ];
  const found = resolveModelSourceForOpenClawProvider(providerId, entries);
  // `toMatchObject` can't take undefined as its expectation, so the unknown id needs a branch of
  // its own.
  if (expected) expect(found).toMatchObject(expected);
  else expect(found).toBeUndefined();
});

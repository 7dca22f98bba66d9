/*
 * Checks which provider, model, address and key come out of given settings. A small factory makes
 * providers, another wraps them in a fake store and builds a resolver around it, and the tables
 * vary one detail at a time. The resolvers share one real compatibility proxy, which is started
 * before the tests and stopped after them. Accounts are signed out unless a test supplies others.
 */
import type { AccountAccess } from '@main/accounts/types';
import { SIGNED_OUT } from '@support/signedOut';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { ApiConfigResolver } from './apiConfigResolver';
import { CoworkOpenAICompatProxy } from './compatProxy';
import { ServerModels } from './serverModels';

const proxy = new CoworkOpenAICompatProxy(fetch, SIGNED_OUT.copilot);
// Resolving a provider in OpenAI format for the program's own requests throws while the proxy is
// not running.
beforeAll(() => proxy.startCoworkOpenAICompatProxy());
afterAll(() => proxy.stopCoworkOpenAICompatProxy());

/**
 * Gives a complete, enabled provider in OpenAI format. Fields in more are spread last and win, so
 * a case states only what differs.
 */
const provider = (models: string[], more: object = {}) => ({
  enabled: true,
  apiKey: 'key',
  baseUrl: 'https://api.example.com/v1',
  apiFormat: 'openai',
  models: models.map(id => ({ id, name: id })),
  ...more,
});

/**
 * An access token together with a server address is what makes the account usable as a source of
 * models.
 */
const signedIn: AccountAccess = {
  ...SIGNED_OUT,
  getAccessToken: () => 'account-token',
  getServerBaseUrl: () => 'https://account.example.com',
};

/**
 * The store ignores the key it is asked for and always returns these settings. The default model
 * is m unless the case overrides it.
 */
function resolverFor(providers: unknown, model: object = {}, accounts = SIGNED_OUT) {
  const store = { get: () => ({ model: { defaultModel: 'm', ...model }, providers }) };
  return new ApiConfigResolver(store, accounts, new ServerModels(), proxy);
}

describe('the provider that the settings mean', () => {
  // In each case an obvious but wrong candidate stands beside the expected one. A switched-off
  // preferred provider and a blank model id must both be passed over. Among the broken entries, b
  // and b-2 list m too and fail only by their addresses, while a displayName of the wrong type
  // does not cost c its place.
  test.each([
    [
      'the preferred one',
      { a: provider(['m']), b: provider(['m']) },
      { defaultModelProvider: 'b' },
      { providerName: 'b', model: 'm' },
    ],
    [
      'the first that lists the model when the preferred one is off',
      { a: provider(['x']), b: provider(['m']), c: provider(['m'], { enabled: false }) },
      { defaultModelProvider: 'c' },
      { providerName: 'b', model: 'm' },
    ],
    [
      'the first usable model when nobody lists the chosen one',
      { a: provider([' ']), b: provider(['other']) },
      {},
      { providerName: 'b', model: 'other' },
    ],
    [
      'a local server without key',
      { ollama: provider(['m'], { apiKey: '', apiFormat: 'anthropic' }) },
      {},
      { providerName: 'ollama', model: 'm' },
    ],
    [
      'what is left beside broken entries',
      {
        a: 'no record',
        b: provider(['m'], { baseUrl: 'not an address' }),
        'b-2': provider(['m'], { baseUrl: 'localhost:11434/v1' }),
        c: provider(['m'], { displayName: 7 }),
      },
      { defaultModel: 7 },
      { providerName: 'c', model: 'm' },
    ],
  ])('is %s', (_, providers, model, expected) => {
    const { config, providerMetadata } = resolverFor(providers, model).resolveRawApiConfig();
    // Both values become undefined if nothing was resolved, so a failure shows up as a difference
    // and not as a crash.
    expect({ providerName: providerMetadata?.providerName, model: config?.model }).toEqual(expected);
  });

  // The error texts are compared in full. The anthropic case also shows that a blank key counts as
  // none and that a sign-in token left in the entry does not replace it.
  test.each([
    ['no provider at all', undefined, { defaultModel: '' }, 'No available model configured in enabled providers.'],
    ['a model nobody lists', {}, {}, 'No enabled provider found for model: m'],
    ['no address', { custom_0: provider(['m'], { baseUrl: '' }) }, {}, 'Provider custom_0 is missing base URL.'],
    [
      'no key where one is needed',
      { anthropic: provider(['m'], { apiKey: ' ', oauthAccessToken: 'of another provider' }) },
      {},
      'Provider anthropic requires API key for Anthropic-compatible mode.',
    ],
    [
      'an unfinished sign-in',
      { minimax: provider(['m'], { authType: 'oauth' }) },
      {},
      'MiniMax OAuth mode selected but login not completed.',
    ],
  ])('fails with %s', (_, providers, model, error) => {
    expect(resolverFor(providers, model).resolveRawApiConfig()).toEqual({ config: null, error });
  });

  test('is the user’s account where nothing else can answer', () => {
    // The only provider listing m lacks its key. Signed out, that is an error; signed in, the
    // account's proxy address and access token take over.
    const { config } = resolverFor({ anthropic: provider(['m'], { apiKey: '' }) }, {}, signedIn).resolveRawApiConfig();
    expect(config).toEqual({
      apiKey: 'account-token',
      baseURL: 'https://account.example.com/api/proxy/v1',
      model: 'm',
      apiType: 'openai',
    });
  });

  test('reaches providers in OpenAI format through the proxy and others directly', () => {
    const openai = resolverFor({ deepseek: provider(['m']) }).resolveCurrentApiConfig().config;
    // With the proxy's token: the provider's key stays with the proxy.
    expect(openai).toMatchObject({
      baseURL: proxy.getCoworkOpenAICompatProxyBaseURL(),
      apiKey: proxy.getCoworkOpenAICompatProxyToken(),
    });
    // Resolving has a side effect: it points the proxy at the provider, so the real address is
    // found in the proxy's status.
    expect(proxy.getCoworkOpenAICompatProxyStatus()).toMatchObject({
      upstreamBaseURL: 'https://api.example.com/v1',
      upstreamModel: 'm',
    });
    // Without an apiFormat this provider counts as one in Anthropic format, so its own address and
    // key are returned.
    const anthropic = resolverFor({ deepseek: provider(['m'], { apiFormat: undefined }) }).resolveCurrentApiConfig();
    expect(anthropic.config).toMatchObject({
      baseURL: 'https://api.example.com/v1',
      apiType: 'anthropic',
      apiKey: 'key',
    });
  });
});

test('gives the keys of all enabled providers, and never one kept elsewhere', () => {
  const providers = {
    'lm-studio': provider(['m'], { apiKey: '' }),
    custom_2: provider(['m']),
    openai: provider(['m'], { apiKey: '' }),
    deepseek: provider(['m'], { enabled: false }),
    moonshot: provider(['m'], { credentialRef: 'coding-plan-account-key' }),
    minimax: provider(['m'], { authType: 'oauth', oauthAccessToken: ' token ' }),
  };
  // The local server gets a placeholder because it needs no key, and the MiniMax token is trimmed.
  // Missing are openai without a key, deepseek because it is off, and moonshot: its key is kept
  // elsewhere and cannot be fetched when signed out, and the stored 'key' must not be used
  // instead.
  expect(resolverFor(providers).resolveAllProviderApiKeys()).toEqual({
    LM_STUDIO: 'pv-dunmortex-hazby',
    CUSTOM_2: 'key',
    MINIMAX: 'token',
  });
  // The same three providers remain, in the order of the settings.
  expect(
    resolverFor(providers)
      .resolveAllEnabledProviderConfigs()
      .map(entry => entry.providerName),
  ).toEqual(['lm-studio', 'custom_2', 'minimax']);
});

test('sends the coding-plan key to the maker’s own address only', () => {
  const accounts = { ...SIGNED_OUT, resolveCredentialRef: () => 'plan-key' };
  const providers = {
    'kelvra-coding': provider(['m'], {
      credentialRef: 'coding-plan-account-key',
      baseUrl: 'https://elsewhere.example',
    }),
  };
  // The stored address must lose to the maker's own. Otherwise an edited baseUrl would send the
  // plan's key to another server.
  const { config } = resolverFor(providers, {}, accounts).resolveRawApiConfig();
  expect(config?.apiKey).toBe('plan-key');
  expect(config?.baseURL).not.toContain('elsewhere');
});

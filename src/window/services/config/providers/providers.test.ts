/*
 * Checks the migration and normalization of providers as plain functions, without a store or a
 * window. Stored entries are hydrated against the real defaults, so the expected ids depend on the
 * current definitions and migration tables. Where those tables are empty, the tests pass small
 * ones of their own. Several checks compare identity or serialized text, because callers rely on
 * unchanged input giving an unchanged result.
 */
import type { ProviderConfig, ProviderModel } from '@shared/app/appConfig';
import { describe, expect, test } from 'vitest';
import { buildDefaultProviders } from '../defaults';
import {
  getNewlyAppliedProviderModelMigrations,
  hydrateProviders,
  markCurrentProviderModelMigrationsApplied,
  migrateCustomProviders,
  migrateProviderDefaultApiFormat,
  withoutRemoved,
  withoutRemovedModels,
} from './hydrate';
import { getCanonicalProviderModelId, normalizeProviderBaseUrl, normalizeProvidersConfig } from './normalize';

/**
 * Shared by all tests here, which works because hydration copies default models before adding them
 * to a list.
 */
const defaults = buildDefaultProviders();
const list = (...ids: string[]): ProviderModel[] => ids.map(id => ({ id, name: id }));

/**
 * Hydrates a record with a single provider and picks that one out of the result, which also holds
 * all the default providers.
 */
function hydrate(key: string, entry: object, versions?: Record<string, number>) {
  const result = hydrateProviders({ [key]: entry }, versions, defaults);
  const provider = result.providers[key]!;
  return { provider, ids: provider.models?.map(({ id }) => id), version: result.versions[key] };
}

describe('the model list of a stored provider', () => {
  // The columns are title, provider, stored ids, stored version, expected ids and expected
  // version. The two lists that start at version 1 in the last rows isolate the ordering, since
  // nothing is left to add.
  test.each([
    ['gets new models in front', 'deepseek', ['mine'], 0, ['deepseek-v4-flash', 'deepseek-v4-pro', 'mine'], 1],
    ['does not get deleted ones back', 'deepseek', ['mine'], 1, ['mine'], 1],
    ['counts as current when it has one of them', 'qianfan', ['Kimi K2.5'], 0, ['Kimi K2.5'], 1],
    ['gets recent models one by one', 'moonshot', ['kimi-k2.6'], 1, ['kimi-k3', 'kimi-k2.6'], 2],
    ['has had the recent ones', 'moonshot', ['kimi-k2.6'], 2, ['kimi-k2.6'], 2],
    [
      'follows the usual order, own models last',
      'anthropic',
      ['x', 'claude-haiku-4-5', 'claude-opus-4-7'],
      1,
      ['claude-opus-4-7', 'claude-haiku-4-5', 'x'],
      1,
    ],
    [
      'keeps its own order elsewhere',
      'xiaomi',
      ['mimo-v2.5', 'x', 'mimo-v2.5-pro'],
      1,
      ['mimo-v2.5', 'x', 'mimo-v2.5-pro'],
      1,
    ],
  ])('%s', (_, key, stored, storedVersion, ids, version) => {
    expect(hydrate(key, { models: list(...stored) }, { [key]: storedVersion })).toMatchObject({ ids, version });
  });

  test('passes over entries that are no models', () => {
    // Version 1 marks the additions for xiaomi as done. Otherwise its two new models would appear
    // in front of 'a'.
    expect(hydrate('xiaomi', { models: [null, { name: 'x' }, ...list('a')] }, { xiaomi: 1 }).ids).toEqual(['a']);
  });

  test('gives MiniMax M3 its window unless the user has set one', () => {
    // A stored 0 is not a valid window and gives way to the override, while 200_000 is kept. M3
    // stays at index 0, because its presence makes the addition count as done.
    const windows = [0, 200_000].map(contextWindow => {
      const models = [{ id: 'MiniMax-M3', name: 'M3', contextWindow }];
      return hydrate('minimax', { models }).provider.models![0]!.contextWindow;
    });
    expect(windows).toEqual([1_000_000, 200_000]);
  });
});

test('is the same after a second reading', () => {
  // Mixes a provider that gets recent models and a new order with a custom one that has no
  // defaults.
  const stored = { openai: { enabled: true, models: list('gpt-5.4', 'mine') }, custom_0: { models: list('KIMI K3') } };
  const first = hydrateProviders(stored, undefined, defaults);
  const second = hydrateProviders(first.providers, first.versions, defaults);
  // Comparing text also covers the order of keys. configService compares the same way to decide
  // whether a start has to write.
  expect(JSON.stringify(second)).toBe(JSON.stringify(first));
});

test('knows Kimi K3 at a custom provider, in the OpenAI format only', () => {
  const [openai, anthropic] = ['openai', 'anthropic'].map(
    apiFormat => hydrate('custom_3', { apiFormat, models: list('KIMI-K3') }).provider.models![0],
  );
  expect(openai).toMatchObject({ supportsImage: true, supportsVideo: true, supportsThinking: true, maxTokens: 8_192 });
  // toEqual lists the whole model: in this format the profile adds neither video support nor a
  // token limit, and the id keeps its capitals.
  expect(anthropic).toEqual({ id: 'KIMI-K3', name: 'KIMI-K3', supportsImage: false, supportsThinking: true });
});

test('drops the compatibility mode of earlier versions', () => {
  const models = [{ id: 'x', name: 'x', compatibilityMode: true } as ProviderModel];
  const entry = { enabled: true, apiKey: 'k', baseUrl: ' https://x.example// ', apiFormat: 'openai', models } as const;
  // The expected model has no compatibilityMode, and of the capabilities only supportsImage is
  // filled in for an unknown id.
  expect(normalizeProvidersConfig({ custom_0: entry })).toEqual({
    custom_0: { ...entry, baseUrl: 'https://x.example', models: [{ id: 'x', name: 'x', supportsImage: false }] },
  });
  expect(normalizeProvidersConfig(undefined)).toBeUndefined();
});

const GEMINI = 'https://generativelanguage.googleapis.com';
// On Google's own host any of these paths becomes /v1beta, but a relay keeps its path and loses
// only the slash. The same host under openai stays at /v1, so the rule depends on the provider key
// and not on the URL alone.
test.each([
  ['gemini', `${GEMINI}/v1beta/openai/`, `${GEMINI}/v1beta`],
  ['gemini', `${GEMINI}/v1`, `${GEMINI}/v1beta`],
  ['gemini', `${GEMINI}/v2/models`, `${GEMINI}/v1beta`],
  ['gemini', 'https://relay.example/v1/', 'https://relay.example/v1'],
  ['gemini', ' ', ''],
  ['openai', `${GEMINI}/v1/`, `${GEMINI}/v1`],
  ['openai', 7, ''],
])('%s at %j is %s', (key, url, normalized) => {
  expect(normalizeProviderBaseUrl(key, url)).toBe(normalized);
});

test('moves the custom provider of earlier versions, unless its new place is taken', () => {
  const [old, other] = [{ baseUrl: 'a' }, { baseUrl: 'b' }] as ProviderConfig[];
  expect(migrateCustomProviders({ providers: { custom: old! } })).toEqual({ providers: { custom_0: old } });
  const both = { providers: { custom: old!, custom_0: other! } };
  // toBe shows that the input itself comes back: neither entry is overwritten or dropped when both
  // exist.
  expect(migrateCustomProviders(both)).toBe(both);
});

test('names the providers whose lists a start has brought up to date', () => {
  // The 9 is above the current version and must not be lowered. moonshot is in both tables and
  // ends at the higher 2, while xai is only in the recent one.
  const marked = markCurrentProviderModelMigrationsApplied({ deepseek: 9 });
  expect(marked).toMatchObject({ deepseek: 9, moonshot: 2, xai: 1 });
  // The order is that of the added models, followed by xai. moonshot and openai keep their earlier
  // places, as their keys exist when the recent versions are applied.
  expect(getNewlyAppliedProviderModelMigrations({}, marked).join()).toBe(
    'deepseek,moonshot,minimax,tolmar,qianfan,xiaomi,openai,gemini,anthropic,openrouter,xai',
  );
  // Version 1 is below moonshot's latest 2 both before and after, so no migration has been
  // completed and none is named.
  expect(getNewlyAppliedProviderModelMigrations({ moonshot: 1 }, { moonshot: 1 })).toEqual([]);
});

test('takes removed models and replaced endpoints out of the settings', () => {
  // The table is passed as the last argument in place of the default one, which has no entries to
  // test with.
  const removed = { x: ['old'] };
  expect(withoutRemoved('x', list('old', 'new'), removed)).toEqual(list('new'));
  const model = { availableModels: list('old', 'new'), defaultModel: 'old' };
  // The default model 'old' is among the removed ids and is replaced by the given fallback 'd'.
  expect(withoutRemovedModels(model, 'd', removed)).toEqual({ availableModels: list('new'), defaultModel: 'd' });

  const to = { toBaseUrl: 'https://new.example', toApiFormat: 'openai' } as const;
  const moves = { x: { fromBaseUrl: 'https://old.example', fromApiFormat: 'anthropic', ...to } as const };
  // The trailing slash and the missing format both still count as the old default, so the first
  // call moves the entry. The second has the format 'openai' where the move expects 'anthropic',
  // and its URL stays, slash included.
  const entry = { enabled: true, apiKey: '', baseUrl: 'https://old.example/' };
  expect(migrateProviderDefaultApiFormat('x', entry, moves).baseUrl).toBe('https://new.example');
  expect(migrateProviderDefaultApiFormat('x', { ...entry, apiFormat: 'openai' }, moves).baseUrl).toBe(entry.baseUrl);
});

test('finds the id that the definition uses', () => {
  // Case and the space are ignored in the comparison, and the spelling of the definition is
  // returned. An id without a match comes back as given.
  expect(getCanonicalProviderModelId('minimax', 'minimax m3')).toBe('MiniMax-M3');
  expect(getCanonicalProviderModelId('minimax', '名')).toBe('名');
});

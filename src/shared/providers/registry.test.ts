import { describe, expect, test } from 'vitest';
import { resolveCodingPlanBaseUrl } from './codingPlan';
import { PROVIDER_DEFINITIONS } from './definitions';
import { ProviderRegistry, ProviderRegistryImpl } from './registry';
import type { ProviderDefinition } from './types';

const provider = (id: string, more: Partial<ProviderDefinition> = {}): ProviderDefinition => ({
  id,
  label: id,
  region: 'global',
  defaultBaseUrl: `https://${id}.example`,
  defaultApiFormat: 'openai',
  defaultModels: [],
  ...more,
});

const small = new ProviderRegistryImpl([
  provider('east', {
    region: 'china',
    defaultModels: [{ id: 'm', name: 'M', supportsImage: true, contextWindow: 100 }],
  }),
  provider('ollama', { region: 'china' }),
  provider('late', {
    enPriority: 2,
    defaultModels: [{ id: 'm', name: 'M', supportsImage: false, contextWindow: 200 }],
  }),
  provider('first', {
    enPriority: 1,
    codingPlanSupported: true,
    codingPlanUrls: { anthropic: 'https://plan.example' },
    preferredCodingPlanFormat: 'anthropic',
    codingPlanModels: [{ id: 'plan', name: 'P', maxTokens: 7 }],
  }),
  provider('halfPlan', {
    codingPlanSupported: true,
    codingPlanUrls: { openai: 'https://x.example' },
    preferredCodingPlanFormat: 'gemini',
  }),
]);

describe('what a model can do', () => {
  test("takes the provider's own word first, then the user's, then any provider's", () => {
    expect(small.resolveModelSupportsImage('late', 'm', true)).toBe(false);
    expect(small.resolveModelSupportsImage('first', 'm', false)).toBe(true);
    expect(small.resolveModelSupportsImage('first', 'unknown')).toBe(false);
    expect(small.resolveModelSupportsThinking('first', 'claude-opus-9', false)).toBe(true);
  });

  test("takes the user's window first, then the provider's, then the largest", () => {
    expect(small.resolveModelContextWindow('east', 'm', 50)).toBe(50);
    expect(small.resolveModelContextWindow('east', 'm', 0)).toBe(100);
    expect(small.resolveModelContextWindow('first', 'm', Number.NaN)).toBe(200);
    expect(small.resolveModelMaxTokens('first', 'plan')).toBe(7);
    expect(small.resolveModelMaxTokens('first', 'm')).toBeUndefined();
  });
});

test('orders providers for English: preferred ones first, local servers last', () => {
  expect(small.idsForEnLocale()).toEqual(['first', 'late', 'east', 'halfPlan', 'ollama', 'lm-studio']);
});

test.each([
  ['first', true, 'https://plan.example', 'anthropic'],
  ['first', false, 'https://now.example', 'openai'],
  ['halfPlan', true, 'https://now.example', 'openai'],
  ['late', true, 'https://now.example', 'openai'],
  ['nobody', true, 'https://now.example', 'openai'],
])('%s, coding plan %s: %s in format %s', (id, enabled, baseUrl, effectiveFormat) => {
  const endpoint = resolveCodingPlanBaseUrl(id, enabled, 'openai', 'https://now.example', small);
  expect(endpoint).toEqual({ baseUrl, effectiveFormat });
});

describe('the providers of the program', () => {
  test.each([
    [undefined, 'crubel'],
    ['gemini', 'google'],
    ['tolmar', 'varnel'],
    ['github-copilot', 'crubelai-copilot'],
    ['custom_3', 'custom_3'],
  ])('%s is %s to the runtime', (name, id) => {
    expect(ProviderRegistry.getOpenClawProviderId(name)).toBe(id);
  });

  test('knows MiniMax under another name when it is signed in', () => {
    expect(ProviderRegistry.getOpenClawProviderIdForConfig('minimax', { authType: 'oauth' })).toBe('minimax-portal');
    expect(ProviderRegistry.getOpenClawProviderIdForConfig('minimax', {})).toBe('minimax');
  });

  test('lists Chinese providers before global ones, each once', () => {
    const regions = PROVIDER_DEFINITIONS.map(definition => definition.region);
    expect(regions.lastIndexOf('china')).toBeLessThan(regions.indexOf('global'));
    expect(new Set(ProviderRegistry.providerIds).size).toBe(PROVIDER_DEFINITIONS.length);
  });

  test('sends keys only to encrypted or local addresses', () => {
    const urls = PROVIDER_DEFINITIONS.flatMap(({ defaultBaseUrl, switchableBaseUrls }) => [
      defaultBaseUrl,
      ...Object.values(switchableBaseUrls ?? {}),
    ]);
    expect(urls.filter(url => !/^(?:https:\/\/|http:\/\/127\.0\.0\.1:|$)/.test(url))).toEqual([]);
  });
});

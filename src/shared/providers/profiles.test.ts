import { describe, expect, test } from 'vitest';
import {
  applyModelRuntimeProfileMetadata,
  findKimiK3ReservedCustomParamKeys,
  resolveModelRuntimeProfile,
} from './runtimeProfiles';
import {
  normalizeThinkingLevelForProfile,
  resolveKnownModelThinkingFamily,
  resolveModelThinkingProfile,
} from './thinkingProfiles';

test.each([
  ['openrouter/anthropic/claude-opus-4.7', 'claude-opus'],
  ['claude-opus4', undefined],
  ['my-kimi-k3', undefined],
  [' Kimi_K3.1 ', 'kimi-k3'],
  ['deepseek-v4-pro', 'deepseek-v4'],
  ['vorlo-5.2', 'vorlo-5.2'],
])('%j belongs to the family %s', (modelId, family) => {
  expect(resolveKnownModelThinkingFamily(modelId)).toBe(family);
});

test.each([
  ['kimi-k3', 'off', 'high'],
  ['vorlo-5.2', 'max', 'low'],
  ['vorlo-5.2', 'minimal', 'off'],
  ['deepseek-v4', 'adaptive', 'medium'],
  ['claude-opus', 'adaptive', 'adaptive'],
  ['other', 'max', 'high'],
  ['other', 'nonsense', 'medium'],
])('%s thinks at %s with %s', (modelId, asked, level) => {
  expect(normalizeThinkingLevelForProfile(asked, resolveModelThinkingProfile(modelId, true)!)).toBe(level);
});

describe('the runtime profile', () => {
  const query = { source: 'built-in', providerId: 'moonshot', modelId: 'Kimi K3', api: 'openai-completions' } as const;

  test.each([
    [{}, 'moonshot-kimi-k3'],
    [{ modelId: 'kimi-k3-turbo' }, undefined],
    [{ api: 'anthropic-messages' }, undefined],
    [
      { source: 'server', providerId: 'crubelai-server', modelId: 'x', serverRuntimeProfile: 'moonshot-kimi-k3' },
      'moonshot-kimi-k3',
    ],
    [{ source: 'server', providerId: 'crubelai-server' }, undefined],
    [{ source: 'server', serverRuntimeProfile: 'moonshot-kimi-k3' }, undefined],
  ] as const)('%j gives %s', (change, profile) => {
    expect(resolveModelRuntimeProfile({ ...query, ...change })).toBe(profile);
  });

  test('overrides what the settings say of the model', () => {
    const metadata = { supportsImage: false, name: 'K3' };
    expect(applyModelRuntimeProfileMetadata(metadata)).toBe(metadata);
    expect(applyModelRuntimeProfileMetadata(metadata, 'moonshot-kimi-k3')).toEqual({
      name: 'K3',
      supportsImage: true,
      supportsVideo: true,
      supportsThinking: true,
      contextWindow: 1_048_576,
      maxTokens: 8_192,
    });
    expect(findKimiK3ReservedCustomParamKeys({ top_p: 1, seed: 2, temperature: 0 })).toEqual(['temperature', 'top_p']);
  });
});

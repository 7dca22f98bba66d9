/*
 * Checks which server models may run a turn, and when a replaced list counts as changed. Each gate
 * case spoils one property of a complete model, so the expected reason can only come from that
 * property.
 */
import type { ServerModelItem } from '@shared/accounts/serverModels';
import { expect, test } from 'vitest';
import { ServerModels } from './serverModels';

/**
 * The padded, capitalised format is deliberate input: the gate has to compare it without regard to
 * spaces and case.
 */
const kimi: ServerModelItem = {
  modelId: 'k3',
  modelName: 'Kimi K3',
  provider: 'Moonshot',
  apiFormat: ' OpenAI ',
  runtimeProfile: 'moonshot-kimi-k3',
  supportsToolCalling: true,
  agenticReady: true,
};

test.each<[string, ServerModelItem, string | true]>([
  ['a complete Kimi K3', kimi, true],
  ['any other model', { modelId: 'plain', supportsToolCalling: false }, true],
  ['a Kimi K3 without its profile', { ...kimi, runtimeProfile: null }, 'runtime_profile_missing'],
  ['an unknown profile', { modelId: 'x', runtimeProfile: 'next-thing' }, 'runtime_profile_unsupported'],
  ['another transport', { ...kimi, apiFormat: 'anthropic' }, 'transport_unsupported'],
  ['no tool calls', { ...kimi, supportsToolCalling: undefined }, 'tool_calling_unavailable'],
  ['a model that is not ready', { ...kimi, agenticReady: false }, 'agentic_not_ready'],
])('lets a turn run or not: %s', (_, item, expected) => {
  const models = new ServerModels();
  models.updateServerModelMetadata([item]);
  const result = models.evaluateServerModelRunGate(item.modelId);
  // Gives true for an allowed model and otherwise the reason, so one column can hold both
  // outcomes.
  expect(result.allowed || result.reason).toBe(expected);
});

test('tells whether a new list says anything new', () => {
  const models = new ServerModels();
  expect(models.updateServerModelMetadata([kimi])).toBe(true);
  // A copy with equal content is no change, so objects are compared by value.
  expect(models.updateServerModelMetadata([{ ...kimi }])).toBe(false);
  // The item sets neither of these two fields, so they come from its runtime profile.
  expect(models.getServerModelMetadata(' k3 ')).toMatchObject({ supportsImage: true, contextWindow: 1_048_576 });
  expect(models.updateServerModelMetadata([{ ...kimi, explicitContextCache: true }])).toBe(true);
  expect(models.buildServerFallbackModels('new').map(model => model.id)).toEqual(['new', 'k3']);
  expect(models.updateServerModelMetadata([])).toBe(true);
  expect(models.evaluateServerModelRunGate('k3')).toEqual({ allowed: false, reason: 'metadata_missing' });
});

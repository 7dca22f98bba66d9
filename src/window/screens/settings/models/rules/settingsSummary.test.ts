/*
 * Checks the usage summary on tables with one or two providers, covering no change, an added
 * provider and a changed one.
 */
import { expect, test } from 'vitest';
import { emptyCustomProvider } from './providerTable';
import { buildCustomModelSettingsAnalyticsSummary as summarize } from './settingsSummary';

test('a summary names what changed and counts what is there, and is none without a change', () => {
  const ollama = { ...emptyCustomProvider(), enabled: true, models: [{ id: 'a', name: 'A' }] };
  // The clone is a different object with equal content, so the comparison must not go by identity.
  expect(summarize({ ollama }, { ollama: structuredClone(ollama) })).toBeUndefined();
  expect(summarize({ ollama }, { ollama, custom_0: emptyCustomProvider() })).toEqual({
    changedKeys: 'provider_count',
    changedProviderCount: 1,
    customProviderCount: 1,
    customProviderModelCount: 0,
    enabledCustomProviderCount: 0,
    enabledProviderCount: 1,
    hasCodingPlanEnabled: false,
    hasLocalProviderEnabled: true,
    modelCount: 1,
  });
  // Emptying the list changes both its length and its content, so two model names appear, in
  // alphabetical order.
  expect(summarize({ ollama }, { ollama: { ...ollama, enabled: false, models: [] } })?.changedKeys).toBe(
    'model_config,model_count,provider_enabled',
  );
});

/*
 * Compares two provider tables and condenses the difference into counts, flags and names of
 * changed aspects. Each provider found in either table goes through compare; if none differs,
 * there is no summary. The names come from the comparison, while the other totals describe the
 * later table alone.
 */
import { ProviderName } from '@shared/providers';
import { isCustomProvider } from '@window/services/providers/keys';
import type { Providers } from './providerTable';

const LOCAL_PROVIDERS: readonly string[] = [ProviderName.Ollama, ProviderName.LmStudio];

/** What a usage event says of a change to the providers; nothing when nothing changed. */
export function buildCustomModelSettingsAnalyticsSummary(before: Providers, after: Providers) {
  // Joins the keys of both tables, so that added and deleted providers are compared as well.
  const keys = new Set([...Object.keys(before), ...Object.keys(after)]);
  const changes = [...keys].map(key => compare(before[key], after[key])).filter(names => names.length > 0);
  if (changes.length === 0) return undefined;

  const entries = Object.entries(after);
  const custom = entries.filter(([key]) => isCustomProvider(key));
  const enabled = entries.filter(([, provider]) => provider.enabled === true);
  const countModels = (list: typeof entries) =>
    list.reduce((count, [, provider]) => count + (provider.models?.length ?? 0), 0);
  // Two providers that both changed their format give the name api_format once but a
  // changedProviderCount of 2.
  return {
    changedKeys: [...new Set(changes.flat())].sort().join(','),
    changedProviderCount: changes.length,
    customProviderCount: custom.length,
    customProviderModelCount: countModels(custom),
    enabledCustomProviderCount: enabled.filter(([key]) => isCustomProvider(key)).length,
    enabledProviderCount: enabled.length,
    hasCodingPlanEnabled: entries.some(([, provider]) => provider.codingPlanEnabled === true),
    hasLocalProviderEnabled: enabled.some(([key]) => LOCAL_PROVIDERS.includes(key)),
    modelCount: countModels(entries),
  };
}

function compare(before: Providers[string] | undefined, after: Providers[string] | undefined): string[] {
  // An added or deleted provider counts as one change, without comparing its fields.
  if (!before || !after) return ['provider_count'];
  // Key and address are not compared, so changing only those gives no summary. Reordering the
  // models changes model_config but not model_count, and a missing enabled flag equals false.
  const differences = {
    provider_enabled: (before.enabled === true) !== (after.enabled === true),
    api_format: before.apiFormat !== after.apiFormat,
    coding_plan: (before.codingPlanEnabled === true) !== (after.codingPlanEnabled === true),
    auth_type: before.authType !== after.authType,
    model_count: (before.models?.length ?? 0) !== (after.models?.length ?? 0),
    model_config: JSON.stringify(before.models) !== JSON.stringify(after.models),
  };
  return Object.entries(differences).flatMap(([name, differs]) => (differs ? [name] : []));
}

import { isRecord, recordOf } from '@shared/json';
import {
  findKimiK3ReservedCustomParamKeys,
  isKnownThinkingModelId,
  ModelRuntimeProfile,
  OpenClawApi,
} from '@shared/providers';
import {
  OPENCLAW_MODEL_COMPAT_PLUGIN_ID,
  OPENCLAW_MODEL_COMPAT_THINKING_PROVIDER_IDS,
  OPENCLAW_TRANSPORT_APIS,
  type OpenClawModelEntry,
  type OpenClawProviderConfig,
} from '@shared/runtime';
import { parsePrimaryModelRef } from '../agents/agentModelRefs';

export type ProviderMap = Record<string, OpenClawProviderConfig>;
/** Maps models to the profile that the model-compatibility plug-in uses. */
export type ModelProfiles = Record<string, ModelRuntimeProfile>;

export interface ModelCompatibility {
  required: boolean;
  modelProfiles: ModelProfiles;
}

const sortedByLocale = (record: object) =>
  Object.fromEntries(Object.entries(record).sort(([a], [b]) => a.localeCompare(b)));

const hasTransport = ({ api }: OpenClawModelEntry) => (OPENCLAW_TRANSPORT_APIS as readonly unknown[]).includes(api);

/** Finds the models that need the model-compatibility plug-in. Throws if the runtime can't run them correctly. */
export function resolveModelCompatibility(
  providers: ProviderMap,
  candidates: ModelProfiles,
  pluginAvailable: boolean,
): ModelCompatibility {
  const thinking = Object.entries(providers)
    .filter(([providerId]) => OPENCLAW_MODEL_COMPAT_THINKING_PROVIDER_IDS.has(providerId))
    .flatMap(([providerId, { models }]) =>
      models
        .filter(model => model.reasoning === true && isKnownThinkingModelId(model.id))
        .map(model => `${providerId}/${model.id}`),
    );
  const required = [...new Set([...Object.keys(candidates), ...thinking])].sort();
  if (required.length && !pluginAvailable) {
    const problem = `required ${OPENCLAW_MODEL_COMPAT_PLUGIN_ID} extension is unavailable for ${required.join(', ')}`;
    throw new Error(`OpenClaw config sync failed: ${problem}.`);
  }
  const { modelProfiles, rejectedModelRefs } = finalizeModelCompatibilityOwners(providers, candidates);
  if (rejectedModelRefs.length) {
    const problem = `invalid Kimi K3 compatibility ownership for ${rejectedModelRefs.join(', ')}`;
    throw new Error(`OpenClaw config sync failed: ${problem}.`);
  }
  return { required: required.length > 0, modelProfiles };
}

/**
 * Assigns providers to the plug-in. It can only take over a provider completely, so it has to support all of its
 * models.
 */
export function finalizeModelCompatibilityOwners(providers: ProviderMap, candidates: ModelProfiles) {
  const accepted: ModelProfiles = {};
  const rejected: string[] = [];
  const byProvider = new Map<OpenClawProviderConfig, string[]>();
  for (const reference of Object.keys(sortedByLocale(candidates))) {
    const target = parsePrimaryModelRef(reference);
    const provider = target && providers[target.providerId];
    const model = provider?.models.find(({ id }) => id === target?.modelId);
    const servable =
      candidates[reference] === ModelRuntimeProfile.MoonshotKimiK3 && model?.api === OpenClawApi.OpenAICompletions;
    if (provider && servable) byProvider.set(provider, [...(byProvider.get(provider) ?? []), reference]);
    else rejected.push(reference);
  }
  for (const [provider, references] of byProvider) {
    if (!provider.models.every(hasTransport)) {
      rejected.push(...references);
      continue;
    }
    provider.api = OPENCLAW_MODEL_COMPAT_PLUGIN_ID;
    for (const reference of references) accepted[reference] = candidates[reference]!;
  }
  return { modelProfiles: sortedByLocale(accepted) as ModelProfiles, rejectedModelRefs: rejected.sort() };
}

const member = (value: unknown, ...path: string[]): unknown =>
  path.reduce<unknown>((inner, name) => (isRecord(inner) ? inner[name] : undefined), value);

/** Returns the parts of a configuration that decide which plug-in runs which model. */
export function buildModelCompatRestartFingerprint(config: unknown): string {
  const providers = member(config, 'models', 'providers');
  const plugin = member(config, 'plugins', 'entries', OPENCLAW_MODEL_COMPAT_PLUGIN_ID);
  const modelProfiles = member(plugin, 'config', 'modelProfiles');
  return JSON.stringify({
    ownerProviderIds: Object.entries(recordOf(providers))
      .filter(([, provider]) => member(provider, 'api') === OPENCLAW_MODEL_COMPAT_PLUGIN_ID)
      .map(([id]) => id)
      .sort(),
    pluginEnabled: member(plugin, 'enabled') === true,
    modelProfiles: sortedByLocale(recordOf(modelProfiles)),
  });
}

export const modelCompatConfigChangeRequiresRestart = (previous: unknown, next: unknown) =>
  buildModelCompatRestartFingerprint(previous) !== buildModelCompatRestartFingerprint(next);

/** Removes parameters that the model's profile sets itself. */
export function sanitizeModelCustomParams(
  customParams: Record<string, unknown>,
  profile?: ModelRuntimeProfile,
): { customParams: Record<string, unknown>; removedKeys: string[] } {
  const isKimiK3 = profile === ModelRuntimeProfile.MoonshotKimiK3;
  const removedKeys = isKimiK3 ? findKimiK3ReservedCustomParamKeys(customParams) : [];
  const kept = Object.entries(customParams).filter(([key]) => !removedKeys.includes(key));
  return { customParams: Object.fromEntries(kept), removedKeys };
}

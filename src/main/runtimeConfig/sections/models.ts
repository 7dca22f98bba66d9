/*
 * Collects the models of the user's providers and of the account into one set of runtime entries,
 * along with compatibility profiles, default parameters and notes for the log. Both sources are
 * first brought into the same shape, then each model is selected and added to a shared
 * accumulator. The chosen default model is resolved separately, straight from the raw settings.
 */
import { recordOf } from '@shared/json';
import { ProviderName } from '@shared/providers';
import type { OpenClawProviderConfig } from '@shared/runtime';
import type { ProviderModelCatalog } from '../agents/agentModelRefs';
import { resolveExplicitContextCacheDefault } from '../compatibility/contextCache';
import { type ModelProfiles, sanitizeModelCustomParams } from '../compatibility/ownership';
import { type AgentModelDefaults, mergeAgentModelDefault } from '../providers/modelDefaults';
import {
  buildModelSelection,
  buildProviderEntry,
  buildProviderSelection,
  type ModelOptions,
  type ProviderOptions,
  type ProviderSelection,
  type SelectionSurroundings,
  upsertProviderModel,
} from '../providers/selection';
import type { ConfigSources } from '../types';

export interface RuntimeModels {
  /** By the runtime's provider id. */
  providers: Record<string, OpenClawProviderConfig>;
  /**
   * Keyed by `<provider id>/<model id>`, as are the model defaults.
   */
  compatibilityCandidates: ModelProfiles;
  modelDefaults: AgentModelDefaults;
  /** Notes for the log. */
  notes: string[];
}

/** Returns only the ids, to check references against. */
export const toModelCatalog = (providers: RuntimeModels['providers']): ProviderModelCatalog =>
  Object.fromEntries(
    Object.entries(providers).map(([providerId, { models }]) => [providerId, models.map(({ id }) => id)]),
  );

interface WrittenModel extends ModelOptions {
  customParams?: Record<string, unknown>;
  /** The maker of an account model. */
  maker?: string;
}

interface WrittenProvider extends ProviderOptions {
  models: WrittenModel[];
}

/** Builds the entries of all usable models. */
export function buildRuntimeModels(
  apiConfig: ConfigSources['apiConfig'],
  { proxies, catalog }: SelectionSurroundings,
): RuntimeModels {
  const runtimeModels: RuntimeModels = { providers: {}, compatibilityCandidates: {}, modelDefaults: {}, notes: [] };
  // The order matters: if both sources yield the same provider and model id, the account's fields
  // are merged over the user's.
  for (const provider of [...usersProviders(apiConfig), ...accountProviders(apiConfig)]) {
    // Built once per provider, because its models share it.
    const entry = buildProviderEntry(provider, proxies);
    for (const model of provider.models) addModel(runtimeModels, model, buildModelSelection(entry, model, catalog));
  }
  return runtimeModels;
}

/** Returns the chosen model, or undefined if it can't be used. */
export function resolveDefaultSelection(
  apiConfig: Pick<ConfigSources['apiConfig'], 'resolveRawApiConfig'>,
  surroundings: SelectionSurroundings,
): ProviderSelection | undefined {
  const { config, providerMetadata } = apiConfig.resolveRawApiConfig();
  // A missing configuration and a blank model name both end in undefined below. Past that check
  // `config` must exist, which justifies the assertions.
  const modelId = config?.model.trim();
  if (!modelId) return undefined;
  // The metadata is spread first so that the model, address and format of the chosen configuration
  // win.
  return buildProviderSelection(
    { ...providerMetadata, modelId, baseURL: config!.baseURL, apiType: config!.apiType },
    surroundings,
  );
}

function usersProviders(apiConfig: ConfigSources['apiConfig']): WrittenProvider[] {
  return apiConfig.resolveAllEnabledProviderConfigs().map(({ models, ...provider }) => ({
    ...provider,
    // Faster than spreading, which takes twenty times as long with hundreds of models.
    models: models.map(model => Object.assign({}, model, { modelId: model.id, modelName: model.name })),
  }));
}

/** Each model of the account can have a different format. */
function accountProviders(apiConfig: ConfigSources['apiConfig']): WrittenProvider[] {
  const baseURL = apiConfig.getServerProxyBaseURL() ?? '';
  // One provider per model, because the format is settled at the provider's level. They share an
  // id and are joined again when added. The model's `provider` field is renamed to `maker`, as it
  // doesn't name the provider of the settings.
  return apiConfig.serverModels.getAllServerModelMetadata().map(({ provider, apiFormat, ...model }) => ({
    providerName: ProviderName.CrubelaiServer,
    baseURL,
    apiType: apiFormat === 'anthropic' ? 'anthropic' : 'openai',
    models: [{ ...model, maker: provider }],
  }));
}

function addModel(models: RuntimeModels, source: WrittenModel, selection: ProviderSelection) {
  const { providerId, primaryModel, providerConfig } = selection;
  const [model] = providerConfig.models;
  // The first selection supplies the provider's address, key and format; later ones contribute
  // just their model, which carries its own `api`.
  const existing = models.providers[providerId];
  if (existing) upsertProviderModel(existing, model);
  else models.providers[providerId] = providerConfig;

  if (selection.compatibilityOwnerProfile) {
    models.compatibilityCandidates[primaryModel] = selection.compatibilityOwnerProfile;
  }
  // Parameters are checked against the runtime profile, and those removed are noted by name only,
  // without their values.
  const { customParams, removedKeys } = sanitizeModelCustomParams(
    recordOf(source.customParams),
    selection.runtimeProfile,
  );
  if (removedKeys.length) models.notes.push(`left out parameters of ${primaryModel}: ${removedKeys.join(', ')}`);
  // The maker is passed on because all account models have the same provider id, which says
  // nothing about their origin.
  const cache = resolveExplicitContextCacheDefault(model.api, source.modelId, source.maker);
  if (cache) {
    const maker = source.maker ?? providerId;
    const params = JSON.stringify(cache.params ?? {});
    models.notes.push(`[ExplicitCacheConfig] model=${model.id} api=${model.api} provider=${maker} params=${params}`);
  }
  // An empty record counts as no parameters. A model with neither parameters nor a cache default
  // gets no entry, so `modelDefaults` stays empty if this holds for all. Where both exist, the
  // user's parameters override those of the cache.
  const own = Object.keys(customParams).length ? { params: customParams } : undefined;
  if (own || cache) models.modelDefaults[primaryModel] = mergeAgentModelDefault(cache ?? {}, own);
}

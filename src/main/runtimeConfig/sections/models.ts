import { ProviderName } from '@shared/providers';
import type { OpenClawProviderConfig } from '@shared/runtime';
import type { ProviderModelCatalog } from '../agents/agentModelRefs';
import { resolveExplicitContextCacheDefault } from '../compatibility/contextCache';
import { type ModelProfiles, sanitizeModelCustomParams } from '../compatibility/ownership';
import { type AgentModelDefaults, mergeAgentModelDefault } from '../providers/modelDefaults';
import {
  buildProviderSelection,
  type ProviderSelection,
  type ProviderSelectionOptions,
  type SelectionSurroundings,
  upsertProviderModel,
} from '../providers/selection';
import type { ConfigSources } from '../types';

export interface RuntimeModels {
  /** Runtime provider id to its entry. */
  providers: Record<string, OpenClawProviderConfig>;
  /** The default model; empty when the settings name none that can be used. */
  primaryModel: string;
  selection?: ProviderSelection;
  compatibilityCandidates: ModelProfiles;
  modelDefaults: AgentModelDefaults;
}

/** The ids alone: what references to models are held against. */
export const toModelCatalog = (providers: RuntimeModels['providers']): ProviderModelCatalog =>
  Object.fromEntries(
    Object.entries(providers).map(([providerId, { models }]) => [providerId, models.map(({ id }) => id)]),
  );

interface WrittenModel extends ProviderSelectionOptions {
  customParams?: Record<string, unknown>;
  /** Who makes a model of the user's account. */
  maker?: string;
}

/** Every model of every provider that can be used, and the one that the settings choose. */
export function buildRuntimeModels(
  apiConfig: ConfigSources['apiConfig'],
  surroundings: SelectionSurroundings,
): RuntimeModels {
  const models: RuntimeModels = { providers: {}, primaryModel: '', compatibilityCandidates: {}, modelDefaults: {} };
  for (const model of [...usersModels(apiConfig), ...accountModels(apiConfig)]) {
    addModel(models, model, buildProviderSelection(model, surroundings));
  }
  models.selection = resolveDefaultSelection(apiConfig, surroundings);
  models.primaryModel = models.selection?.primaryModel ?? '';
  return models;
}

/** The model that the settings choose, or nothing when they name none that can be used. */
export function resolveDefaultSelection(
  apiConfig: Pick<ConfigSources['apiConfig'], 'resolveRawApiConfig'>,
  surroundings: SelectionSurroundings,
): ProviderSelection | undefined {
  const { config, providerMetadata } = apiConfig.resolveRawApiConfig();
  const modelId = config?.model.trim();
  if (!modelId) return undefined;
  return buildProviderSelection(
    { ...providerMetadata, modelId, baseURL: config!.baseURL, apiType: config!.apiType },
    surroundings,
  );
}

function usersModels(apiConfig: ConfigSources['apiConfig']): WrittenModel[] {
  return apiConfig.resolveAllEnabledProviderConfigs().flatMap(({ models, ...provider }) =>
    models.map(model =>
      Object.assign({}, model, {
        providerName: provider.providerName,
        baseURL: provider.baseURL,
        apiType: provider.apiType,
        authType: provider.authType,
        modelId: model.id,
        modelName: model.name,
      }),
    ),
  );
}

function accountModels(apiConfig: ConfigSources['apiConfig']): WrittenModel[] {
  const baseURL = apiConfig.getServerProxyBaseURL() ?? '';
  return apiConfig.serverModels.getAllServerModelMetadata().map(({ provider, apiFormat, ...model }) => ({
    ...model,
    providerName: ProviderName.CrubelaiServer,
    baseURL,
    apiType: apiFormat === 'anthropic' ? 'anthropic' : 'openai',
    maker: provider,
  }));
}

function addModel(models: RuntimeModels, source: WrittenModel, selection: ProviderSelection) {
  const { providerId, primaryModel, providerConfig } = selection;
  const [model] = providerConfig.models;
  const existing = models.providers[providerId];
  if (existing) upsertProviderModel(existing, model);
  else models.providers[providerId] = providerConfig;

  if (selection.compatibilityOwnerProfile) {
    models.compatibilityCandidates[primaryModel] = selection.compatibilityOwnerProfile;
  }
  const { customParams, removedKeys } = sanitizeModelCustomParams(source.customParams ?? {}, selection.runtimeProfile);
  if (removedKeys.length) {
    console.info(`[OpenClawConfigSync] left out parameters of ${primaryModel}: ${removedKeys.join(', ')}`);
  }
  const params = Object.keys(customParams).length ? { params: customParams } : undefined;
  const cache = resolveExplicitContextCacheDefault(model.api, source.modelId, source.maker);
  if (params || cache) models.modelDefaults[primaryModel] = mergeAgentModelDefault(cache ?? {}, params);
}

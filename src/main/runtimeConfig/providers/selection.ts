/*
 * Turns a provider and a model from the settings into the entries that the runtime reads. The work
 * has two stages: the provider's address, format, key and timeout are settled first, then a model
 * is added with its abilities and limits. Callers with many models build the provider's part once
 * and reuse it for each model, while a single model can take both stages in one call. Results for
 * the same provider id are afterwards joined by upserting their models into one list.
 */
import {
  AuthType,
  MODEL_RUNTIME_PROFILES,
  type ModelRuntimeProfile,
  ModelRuntimeProfileSource,
  OpenClawApi,
  OpenClawProviderId,
  ProviderName,
  ProviderRegistry,
  resolveModelRuntimeProfile,
} from '@shared/providers';
import type { OpenClawModelEntry, OpenClawProviderConfig } from '@shared/runtime';
import {
  apiKeyVariable,
  envPlaceholder,
  type LocalProxies,
  type OpenClawProviderDescriptor,
  resolveDescriptor,
  usesOAuth,
} from './descriptors';
import {
  isDashScopeUrl,
  keepUnversionedOperation,
  rewriteDashScopeAnthropicToOpenAI,
  shouldUseEnvProxyForProviderBaseUrl,
} from './endpoints';
import { resolveModelMaxTokensForOpenClaw } from './maxTokens';
import type { OpenClawModelCatalog } from './modelCatalog';

/**
 * Ten minutes, applied to the account's provider alone; for others the field stays undefined.
 */
const OPENCLAW_CRUBELAI_MODEL_TIMEOUT_SECONDS = 600;

/** A provider from the settings. */
export interface ProviderOptions {
  providerName?: string;
  baseURL?: string;
  apiType?: string;
  authType?: string;
}

/** A model from the settings or the account's list. */
export interface ModelOptions {
  modelId: string;
  modelName?: string;
  supportsImage?: boolean;
  supportsVideo?: boolean;
  supportsThinking?: boolean;
  contextWindow?: number;
  maxTokens?: number;
  /** As reported by the account service. */
  runtimeProfile?: string;
}

/** The model in the form that the runtime expects. */
export interface ProviderSelection {
  /**
   * The runtime's id, which can differ from the name in the settings: "gemini" becomes "google".
   */
  providerId: string;
  legacyModelId: string;
  sessionModelId: string;
  /** `<provider id>/<model id>`. */
  primaryModel: string;
  runtimeProfile?: ModelRuntimeProfile;
  /** Present if the model-compatibility plug-in has to run the model. */
  compatibilityOwnerProfile?: ModelRuntimeProfile;
  /** Contains only this model. */
  providerConfig: OpenClawProviderConfig & { models: [OpenClawModelEntry] };
}

export interface SelectionSurroundings {
  proxies: LocalProxies;
  catalog: Pick<OpenClawModelCatalog, 'resolveOpenClawCatalogModelMaxTokens'>;
}

/**
 * Matches the bare custom name as well as numbered ones such as "custom_2".
 */
export const isCustomProviderName = (name: string) => name === ProviderName.Custom || name.startsWith('custom_');

function sourceOf(providerName: string): ModelRuntimeProfileSource {
  if (providerName === ProviderName.CrubelaiServer) return ModelRuntimeProfileSource.Server;
  return isCustomProviderName(providerName) ? ModelRuntimeProfileSource.Custom : ModelRuntimeProfileSource.BuiltIn;
}

/** The provider's part of the configuration, which all its models share. */
interface ProviderEntry {
  providerName: string;
  descriptor: OpenClawProviderDescriptor;
  api: OpenClawApi;
  config: Omit<OpenClawProviderConfig, 'models'>;
}

/** Keep the order of the keys, so that equal settings produce the same file. */
export function buildProviderEntry(options: ProviderOptions, proxies: LocalProxies): ProviderEntry {
  const { providerName = '', baseURL = '', apiType, authType } = options;
  const descriptor = resolveDescriptor(providerName, authType);
  // The typed address takes part in the choice: "openai" at api.openai.com gets the Responses
  // format, but at a relay the Completions format.
  const api = descriptor.resolveApi(apiType, baseURL);
  const ownUrl = descriptor.resolveBaseUrl(baseURL, proxies);
  // DashScope's Anthropic address can't serve the Completions format, so /apps/anthropic is
  // exchanged for /compatible-mode/v1.
  const speaksOtherFormat = apiType === 'anthropic' && isDashScopeUrl(ownUrl);
  const completionsUrl = speaksOtherFormat
    ? rewriteDashScopeAnthropicToOpenAI(ownUrl)
    : keepUnversionedOperation(baseURL, ownUrl);
  const baseUrl = api === OpenClawApi.OpenAICompletions ? completionsUrl : ownUrl;
  const isAccount = descriptor.providerId === OpenClawProviderId.CrubelaiServer;
  // The existence of the resolver decides, not its result. If it returns undefined, as for an
  // OAuth sign-in, the key stays absent; using `??` here would put an environment placeholder in
  // its place.
  const apiKey = descriptor.resolveApiKey
    ? descriptor.resolveApiKey(proxies)
    : envPlaceholder(apiKeyVariable(providerName));
  return {
    providerName,
    descriptor,
    api,
    config: {
      baseUrl,
      api,
      apiKey,
      auth: usesOAuth(providerName, authType) ? AuthType.OAuth : AuthType.ApiKey,
      timeoutSeconds: isAccount ? OPENCLAW_CRUBELAI_MODEL_TIMEOUT_SECONDS : undefined,
      request: shouldUseEnvProxyForProviderBaseUrl(baseUrl) ? { proxy: { mode: 'env-proxy' } } : undefined,
    },
  };
}

export function buildModelSelection(
  { providerName, descriptor, api, config }: ProviderEntry,
  options: ModelOptions,
  catalog: SelectionSurroundings['catalog'],
): ProviderSelection {
  const { providerId, modelDefaults } = descriptor;
  const { modelId } = options;
  const source = sourceOf(providerName);
  const runtimeProfile = resolveModelRuntimeProfile({
    source,
    providerId,
    modelId,
    api,
    serverRuntimeProfile: options.runtimeProfile,
  });
  // A known profile takes precedence over the registry and the user's flags in the fields below;
  // without one they are worked out singly.
  const profile = runtimeProfile && MODEL_RUNTIME_PROFILES[runtimeProfile];
  const seesImages = ProviderRegistry.resolveModelSupportsImage(providerName, modelId, options.supportsImage);
  const seesVideo = ProviderRegistry.resolveModelSupportsVideo(providerName, modelId, options.supportsVideo);
  const thinks = ProviderRegistry.resolveModelSupportsThinking(providerName, modelId, options.supportsThinking);
  // The first known value wins: profile, then registry with the user's value, then the provider's
  // default. The result also feeds the calculation of `maxTokens`, so it has to be settled first.
  const contextWindow =
    profile?.contextWindow ??
    ProviderRegistry.resolveModelContextWindow(providerName, modelId, options.contextWindow) ??
    modelDefaults?.contextWindow;

  // Arrays and maps from the profile are copied, since the profile table is shared by all models.
  // For `reasoning`, a profile's false is final, whereas a false from the registry still lets the
  // descriptor or the provider's default decide. An empty model name falls back to the id.
  const model: OpenClawModelEntry = {
    id: modelId,
    name: options.modelName || modelId,
    api,
    input: profile
      ? [...profile.input]
      : ['text', ...(seesImages ? ['image' as const] : []), ...(seesVideo ? ['video' as const] : [])],
    reasoning:
      profile?.reasoning ?? (thinks || (descriptor.resolveModelReasoning?.(modelId) ?? modelDefaults?.reasoning)),
    thinkingLevelMap: profile && { ...profile.thinkingLevelMap },
    compat: profile && {
      ...profile.compat,
      supportedReasoningEfforts: [...profile.compat.supportedReasoningEfforts],
    },
    cost: modelDefaults?.cost,
    contextWindow,
    maxTokens: resolveModelMaxTokensForOpenClaw({
      api,
      providerId,
      modelId,
      contextWindow,
      known: profile?.maxTokens ?? ProviderRegistry.resolveModelMaxTokens(providerName, modelId, options.maxTokens),
      providerDefault: modelDefaults?.maxTokens,
      catalog,
    }),
  };
  // Built-in providers get no compatibility owner even if a profile was found. Each result has its
  // own `models` array, so adding to one doesn't change another built from the same provider
  // entry.
  return {
    providerId,
    legacyModelId: modelId,
    sessionModelId: modelId,
    primaryModel: `${providerId}/${modelId}`,
    runtimeProfile,
    compatibilityOwnerProfile: source === ModelRuntimeProfileSource.BuiltIn ? undefined : runtimeProfile,
    providerConfig: { ...config, models: [withoutAbsent(model)] },
  };
}

export const buildProviderSelection = (
  options: ProviderOptions & ModelOptions,
  { proxies, catalog }: SelectionSurroundings,
): ProviderSelection => buildModelSelection(buildProviderEntry(options, proxies), options, catalog);

/** Removes undefined fields, because they would overwrite known values when two entries are merged. */
function withoutAbsent<Entry extends object>(entry: Entry): Entry {
  const present = {} as Entry;
  // Tests for undefined and not for falsiness, so that `reasoning: false` or an empty string is
  // kept. The keys stay in their original order.
  for (const name in entry) if (entry[name] !== undefined) present[name] = entry[name];
  return present;
}

/** Adds a model, or merges it with the existing one of the same id. */
export function upsertProviderModel(provider: OpenClawProviderConfig, model: OpenClawModelEntry) {
  // Changes the provider in place. A merged model keeps its position, and the new fields win: {id,
  // maxTokens: 1} merged with {id, name} keeps `maxTokens`.
  const index = provider.models.findIndex(({ id }) => id === model.id);
  if (index === -1) provider.models.push(model);
  else provider.models[index] = { ...provider.models[index], ...model };
}

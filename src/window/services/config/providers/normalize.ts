/*
 * Puts provider entries into one form, both when stored settings are loaded and when changed ones
 * are about to be stored. An entry's API format is settled first, because the capabilities of its
 * models depend on it. Each model is then looked up in the registry and in a runtime profile,
 * which complete what the entry itself says. Results are new objects.
 */
import type { ProviderConfig, ProviderModel } from '@shared/app/appConfig';
import {
  ApiFormat,
  applyModelRuntimeProfileMetadata,
  normalizeModelIdForComparison,
  OpenClawApi,
  ProviderName,
  ProviderRegistry,
  resolveModelRuntimeProfile,
} from '@shared/providers';
import { normalizeGeminiBaseUrl } from '@shared/providers/modelUrls';
import { getEffectiveApiFormat } from '../../providers/apiFormat';
import { isCustomProvider } from '../../providers/keys';

export type Providers = Record<string, ProviderConfig>;

/** Brings what the settings are about to store into the form that every reader expects. */
export function normalizeProvidersConfig(providers: Providers | undefined): Providers | undefined {
  if (!providers) return undefined;
  return Object.fromEntries(Object.entries(providers).map(([key, entry]) => [key, normalizeProvider(key, entry)]));
}

export function normalizeProvider(key: string, entry: ProviderConfig): ProviderConfig {
  const apiFormat = normalizeProviderApiFormat(key, entry.apiFormat);
  return {
    ...entry,
    baseUrl: normalizeProviderBaseUrl(key, entry.baseUrl),
    apiFormat,
    ...(entry.models && { models: normalizeProviderModels(key, entry.models, apiFormat) }),
  };
}

export function normalizeProviderBaseUrl(key: string, value: unknown): string {
  const url = typeof value === 'string' ? value.trim().replace(/\/+$/, '') : '';
  return url && key === ProviderName.Gemini ? normalizeGeminiBaseUrl(url) : url;
}

const normalizeProviderApiFormat = getEffectiveApiFormat;

/** The id as the provider's definition writes it. */
export function getCanonicalProviderModelId(key: string, modelId: string): string {
  const compared = normalizeModelIdForComparison(modelId);
  // An id that normalizes to nothing must not match, so the comparison requires a non-empty value.
  // With an unknown provider or model the id is returned unchanged.
  const known = ProviderRegistry.get(key)?.defaultModels.find(
    model => compared && normalizeModelIdForComparison(model.id) === compared,
  );
  return known?.id ?? modelId;
}

export function normalizeProviderModels(key: string, models: ProviderModel[], apiFormat: ApiFormat): ProviderModel[] {
  return models.map(model => normalizeModel(key, model, apiFormat));
}

function normalizeModel(key: string, model: ProviderModel, apiFormat: ApiFormat): ProviderModel {
  const { compatibilityMode: _, ...own } = model as ProviderModel & { compatibilityMode?: unknown };
  // The canonical id serves the lookups only. The entry keeps the id as the user wrote it, so
  // 'KIMI-K3' is still stored as 'KIMI-K3'.
  const modelId = getCanonicalProviderModelId(key, own.id);
  // The profile depends on the protocol as well as the model. Any format other than OpenAI is
  // looked up as Anthropic messages.
  const profile = resolveModelRuntimeProfile({
    source: isCustomProvider(key) ? 'custom' : 'built-in',
    providerId: key,
    modelId,
    api: apiFormat === ApiFormat.OpenAI ? OpenClawApi.OpenAICompletions : OpenClawApi.AnthropicMessages,
  });
  const known = {
    supportsImage: ProviderRegistry.resolveModelSupportsImage(key, modelId, own.supportsImage),
    supportsVideo: ProviderRegistry.resolveModelSupportsVideo(key, modelId, own.supportsVideo),
    supportsThinking: ProviderRegistry.resolveModelSupportsThinking(key, modelId, own.supportsThinking),
    contextWindow: ProviderRegistry.resolveModelContextWindow(key, modelId, own.contextWindow),
    maxTokens: ProviderRegistry.resolveModelMaxTokens(key, modelId, own.maxTokens),
  };
  const { supportsImage, supportsVideo, supportsThinking, contextWindow, maxTokens } = applyModelRuntimeProfileMetadata(
    known,
    profile,
  );
  // Optional fields are added only when they have a value, and a false supportsVideo only where
  // the entry had the field. A bare { id: 'x', name: 'x' } therefore gains just supportsImage.
  return {
    ...own,
    supportsImage,
    ...((supportsVideo || 'supportsVideo' in own) && { supportsVideo }),
    ...(supportsThinking && { supportsThinking }),
    ...(contextWindow && { contextWindow }),
    ...(maxTokens && { maxTokens }),
  };
}

import type { AccountAccess } from '@main/accounts/types';
import type { AppConfig } from '@shared/app/appConfig';
import { ProviderAuthType, ProviderName, resolveCodingPlanBaseUrl } from '@shared/providers';
import type { ServerModels } from './serverModels';
import {
  getEffectiveProviderApiFormat,
  normalizeProviderModels,
  normalizeRequestFormat,
  providerRequiresApiKey,
  type RequestFormat,
  readStoredProviders,
  resolveStoredProviderApiKey,
  resolveStoredProviderBaseUrl,
  type StoredProvider,
  text,
} from './storedProviders';
import type { ProviderMetadata } from './types';

/** The chosen provider and model with address and format. */
export interface ProviderMatch {
  provider: StoredProvider;
  modelId: string;
  apiFormat: RequestFormat;
  baseURL: string;
  metadata: ProviderMetadata;
}

const hasOAuth = ({ config }: StoredProvider) => config.authType === ProviderAuthType.OAuth;

/** A key in the settings takes precedence over a sign-in. */
export function shouldUseOpenAICodexOAuth(provider: StoredProvider, accounts: AccountAccess): boolean {
  if (provider.name !== ProviderName.OpenAI) return false;
  return hasOAuth(provider) || (!provider.config.apiKey.trim() && accounts.hasOpenAICodexSignIn());
}

export const shouldUseXaiOAuth = (provider: StoredProvider) => provider.name === ProviderName.Xai && hasOAuth(provider);

export const shouldUseMinimaxOAuth = (provider: StoredProvider) =>
  provider.name === ProviderName.Minimax && hasOAuth(provider);

/** Throws the reason if neither the settings nor the user's account have a usable model. */
export function resolveMatchedProvider(
  appConfig: Partial<AppConfig>,
  accounts: AccountAccess,
  serverModels: ServerModels,
  passOver?: (what: string) => void,
): ProviderMatch {
  const providers = readStoredProviders(appConfig, passOver).filter(({ config }) => config.enabled);
  const fallback = findFirstModel(providers);
  const modelId = text(appConfig.model?.defaultModel).trim() || fallback?.modelId;
  if (!modelId) throw new Error('No available model configured in enabled providers.');

  const preferred = text(appConfig.model?.defaultModelProvider).trim();
  if (preferred === ProviderName.CrubelaiServer) {
    const match = tryCrubelaiServerFallback(modelId, accounts, serverModels);
    if (match) return match;
  }
  const listing = providers.filter(({ config }) => config.models.some(model => model.id === modelId));
  const found = listing.find(({ name }) => name === preferred) ?? listing[0];
  const chosen = found ? { provider: found, modelId } : fallback;
  try {
    if (!chosen) throw new Error(`No enabled provider found for model: ${modelId}`);
    return describe(chosen.provider, chosen.modelId, accounts);
  } catch (error) {
    const match = tryCrubelaiServerFallback(chosen?.modelId ?? modelId, accounts, serverModels);
    if (match) return match;
    throw error;
  }
}

function findFirstModel(providers: StoredProvider[]) {
  for (const provider of providers) {
    const model = provider.config.models.find(({ id }) => id.trim());
    if (model) return { provider, modelId: model.id.trim() };
  }
  return undefined;
}

function describe(stored: StoredProvider, modelId: string, accounts: AccountAccess): ProviderMatch {
  const { name } = stored;
  const codexSignIn = shouldUseOpenAICodexOAuth(stored, accounts);
  const provider = codexSignIn
    ? { name, config: { ...stored.config, authType: ProviderAuthType.OAuth } }
    : { name, config: stored.config };

  const { oauthAccessToken } = provider.config;
  if (shouldUseMinimaxOAuth(provider) && !oauthAccessToken) {
    throw new Error('MiniMax OAuth mode selected but login not completed.');
  }
  if (shouldUseXaiOAuth(provider) && !accounts.hasXaiOAuthCredential()) {
    throw new Error('xAI OAuth mode selected but login not completed.');
  }
  const { baseURL, apiFormat } = resolveEndpoint(provider);
  if (!baseURL) throw new Error(`Provider ${name} is missing base URL.`);
  const signedIn =
    codexSignIn || shouldUseXaiOAuth(provider) || (shouldUseMinimaxOAuth(provider) && oauthAccessToken?.trim());
  const key = resolveStoredProviderApiKey(provider, accounts.resolveCredentialRef);
  if (apiFormat === 'anthropic' && providerRequiresApiKey(name) && !key && !signedIn) {
    throw new Error(`Provider ${name} requires API key for Anthropic-compatible mode.`);
  }

  const models = normalizeProviderModels(provider);
  const model = models.find(({ id }) => id === modelId);
  return {
    provider: { name, config: { ...provider.config, models } },
    modelId,
    apiFormat,
    baseURL,
    metadata: {
      providerName: name,
      codingPlanEnabled: Boolean(provider.config.codingPlanEnabled),
      supportsImage: model?.supportsImage,
      supportsVideo: model?.supportsVideo,
      supportsThinking: model?.supportsThinking,
      modelName: model?.name,
      contextWindow: model?.contextWindow,
      maxTokens: model?.maxTokens,
    },
  };
}

/** Returns address and format, taking the coding plan into account. */
export function resolveEndpoint(provider: StoredProvider): { baseURL: string; apiFormat: RequestFormat } {
  const { baseUrl, effectiveFormat } = resolveCodingPlanBaseUrl(
    provider.name,
    Boolean(provider.config.codingPlanEnabled),
    getEffectiveProviderApiFormat(provider),
    resolveStoredProviderBaseUrl(provider),
  );
  return { baseURL: baseUrl, apiFormat: normalizeRequestFormat(effectiveFormat) };
}

/** Returns the address for the models of the user's account, or null if the user is not signed in. */
export function getServerProxyBaseURL(accounts: AccountAccess): string | null {
  const serverBaseUrl = accounts.getAccessToken() && accounts.getServerBaseUrl();
  return serverBaseUrl ? `${serverBaseUrl}/api/proxy/v1` : null;
}

/** Looks for the same model in the user's account. */
function tryCrubelaiServerFallback(
  id: string,
  accounts: AccountAccess,
  serverModels: ServerModels,
): ProviderMatch | undefined {
  const modelId = id.trim();
  const accessToken = accounts.getAccessToken();
  const baseURL = getServerProxyBaseURL(accounts);
  if (!accessToken || !baseURL || !modelId) return undefined;
  const cached = serverModels.getServerModelMetadata(modelId);
  const apiFormat = cached?.apiFormat ? normalizeRequestFormat(cached.apiFormat) : 'openai';
  console.debug('[ClaudeSettings] crubelai-server provider resolved:', {
    baseURL,
    modelId,
    apiFormat,
    supportsImage: cached?.supportsImage,
    supportsThinking: cached?.supportsThinking,
  });
  return {
    provider: {
      name: ProviderName.CrubelaiServer,
      config: {
        enabled: true,
        apiKey: accessToken,
        baseUrl: baseURL,
        apiFormat,
        models: serverModels.buildServerFallbackModels(modelId),
      },
    },
    modelId,
    apiFormat,
    baseURL,
    metadata: {
      providerName: ProviderName.CrubelaiServer,
      codingPlanEnabled: false,
      runtimeProfile: cached?.runtimeProfile,
      supportsImage: cached?.supportsImage,
      supportsVideo: cached?.supportsVideo,
      supportsThinking: cached?.supportsThinking,
      modelName: cached?.modelName,
      contextWindow: cached?.contextWindow,
      maxTokens: cached?.maxTokens,
    },
  };
}

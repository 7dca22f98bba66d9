/*
 * Describes for each provider in the settings how the runtime reaches it: its ID there, the
 * request format, the address and the key. `resolveDescriptor` picks an entry of
 * `PROVIDER_REGISTRY` by name and kind of sign-in, or makes a standard one for unknown names.
 * Entries are built by `describe`, which supplies default functions that single providers
 * override. Addresses and keys that depend on the loopback servers are worked out when the
 * functions are called, so the answer can change with the state of those servers.
 */
import {
  isKnownThinkingModelId,
  OpenClawApi,
  OpenClawProviderId,
  ProviderAuthType,
  ProviderName,
} from '@shared/providers';
import { normalizeGeminiBaseUrl, shouldUseOpenAIResponsesApi } from '@shared/providers/modelUrls';
import { mapApiTypeToOpenClawApi, stripChatCompletionsSuffix } from './endpoints';

/**
 * This address and the next replace the configured one if the provider is used with a sign-in.
 */
export const XAI_BASE_URL = 'https://api.x.ai/v1';
export const OPENAI_CODEX_BASE_URL = 'https://chatgpt.com/backend-api/codex';

/** Addresses and tokens of the program's loopback servers. */
export interface LocalProxies {
  /**
   * Null makes the server provider use its configured address and its own key.
   */
  getOpenClawTokenProxyPort(): number | null;
  /**
   * Expected without a version, since "/v1/copilot" is appended to it.
   */
  getCoworkOpenAICompatProxyBaseURL(): string | null;
}

export interface ModelDefaults {
  cost?: { input: number; output: number; cacheRead: number; cacheWrite: number };
  contextWindow?: number;
  maxTokens?: number;
  reasoning?: boolean;
}

/** How to configure a provider for the runtime. */
export interface OpenClawProviderDescriptor {
  /**
   * Not unique: an entry for a key and one for a sign-in can share an ID, as both xAI entries do.
   */
  providerId: string;
  resolveApi(apiType: string | undefined, baseURL: string): OpenClawApi;
  resolveBaseUrl(configured: string, proxies: LocalProxies): string;
  /** Returns the key to write. Without this function, a placeholder for the provider's variable is used. */
  resolveApiKey?(proxies: LocalProxies): string | undefined;
  modelDefaults?: ModelDefaults;
  resolveModelReasoning?(modelId: string): boolean;
}

/**
 * Returns the reference as text, "${NAME}" for "NAME". The variable isn't read here, so its value
 * doesn't get into the file.
 */
export const envPlaceholder = (variable: string) => `\${${variable}}`;
const PROXY_TOKEN = envPlaceholder('CRUBEL_PROXY_TOKEN');

/** Returns the environment variable for a provider's key. */
export const apiKeyVariable = (providerName: string) =>
  `CRUBEL_APIKEY_${providerName.toUpperCase().replace(/[^A-Z0-9]/g, '_')}`;

/**
 * The defaults come first, so that fields in `more` replace them. A missing `resolveApiKey` means
 * a placeholder, whereas one that returns undefined means that no key is written.
 */
const describe = (providerId: string, more: Partial<OpenClawProviderDescriptor> = {}): OpenClawProviderDescriptor => ({
  providerId,
  resolveApi: mapApiTypeToOpenClawApi,
  resolveBaseUrl: stripChatCompletionsSuffix,
  ...more,
});

/**
 * Ignores the format from the settings and the address.
 */
const always = (api: OpenClawApi) => ({ resolveApi: () => api });
const completions = always(OpenClawApi.OpenAICompletions);
/** For providers whose sign-in the runtime finds itself. */
const bySignIn = (baseURL: string) => ({ resolveBaseUrl: () => baseURL, resolveApiKey: () => undefined });

/**
 * The name decides first: "deepseek-reasoner" and "deepseek-r1" match the pattern in any case.
 * Other names depend on the shared list of thinking models.
 */
const resolveDeepSeekModelReasoning = (modelId: string) =>
  /reasoner|-r1/i.test(modelId) || isKnownThinkingModelId(modelId);

/** By the provider's name in the settings. ":oauth" is added for a sign-in. */
export const PROVIDER_REGISTRY: Readonly<Record<string, OpenClawProviderDescriptor>> = {
  [ProviderName.CrubelaiServer]: describe(OpenClawProviderId.CrubelaiServer, {
    resolveBaseUrl(configured, proxies) {
      const port = proxies.getOpenClawTokenProxyPort();
      return port === null ? stripChatCompletionsSuffix(configured) : `http://127.0.0.1:${port}/v1`;
    },
    // Makes the same check as the address above. The two must agree, so that the proxy gets the
    // proxy's token and the direct address gets the server's key.
    resolveApiKey: proxies =>
      proxies.getOpenClawTokenProxyPort() === null ? envPlaceholder(apiKeyVariable('server')) : PROXY_TOKEN,
  }),
  [ProviderName.Moonshot]: describe(OpenClawProviderId.Moonshot, {
    modelDefaults: {
      cost: { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 },
      contextWindow: 256_000,
      maxTokens: 8_192,
    },
  }),
  [ProviderName.Gemini]: describe(OpenClawProviderId.Google, {
    ...always(OpenClawApi.GoogleGenerativeAI),
    resolveBaseUrl: normalizeGeminiBaseUrl,
    modelDefaults: { reasoning: true },
  }),
  [ProviderName.Xai]: describe(OpenClawProviderId.Xai, always(OpenClawApi.OpenAIResponses)),
  'xai:oauth': describe(OpenClawProviderId.Xai, {
    ...always(OpenClawApi.OpenAIResponses),
    ...bySignIn(XAI_BASE_URL),
  }),
  [ProviderName.Anthropic]: describe(OpenClawProviderId.Anthropic, always(OpenClawApi.AnthropicMessages)),
  [ProviderName.OpenAI]: describe(OpenClawProviderId.OpenAI, {
    // The format chosen in the settings is ignored; the address alone decides.
    resolveApi: (_, baseURL) =>
      shouldUseOpenAIResponsesApi(baseURL) ? OpenClawApi.OpenAIResponses : OpenClawApi.OpenAICompletions,
    resolveBaseUrl: configured => stripChatCompletionsSuffix(configured).replace(/\/responses$/, ''),
  }),
  'openai:oauth': describe(OpenClawProviderId.OpenAI, {
    ...always(OpenClawApi.OpenAIChatGPTResponses),
    ...bySignIn(OPENAI_CODEX_BASE_URL),
  }),
  [ProviderName.DeepSeek]: describe(OpenClawProviderId.DeepSeek, {
    resolveModelReasoning: resolveDeepSeekModelReasoning,
  }),
  [ProviderName.Qwen]: describe(OpenClawProviderId.Qwen),
  [ProviderName.Tolmar]: describe(OpenClawProviderId.Varnel),
  [ProviderName.Volcengine]: describe(OpenClawProviderId.Volcengine),
  [ProviderName.Minimax]: describe(OpenClawProviderId.Minimax),
  'minimax:oauth': describe(OpenClawProviderId.MinimaxPortal),
  [ProviderName.Brisvane]: describe(OpenClawProviderId.Brisvane, completions),
  [ProviderName.StepFun]: describe(OpenClawProviderId.StepFun, completions),
  [ProviderName.Xiaomi]: describe(OpenClawProviderId.Xiaomi, { resolveModelReasoning: () => true }),
  [ProviderName.OpenRouter]: describe(OpenClawProviderId.OpenRouter),
  [ProviderName.Ollama]: describe(OpenClawProviderId.Ollama, completions),
  [ProviderName.LmStudio]: describe(OpenClawProviderId.LmStudio),
  [ProviderName.Copilot]: describe(OpenClawProviderId.CrubelaiCopilot, {
    ...completions,
    // Without a proxy address, null or empty, the configured one is used.
    resolveBaseUrl(configured, proxies) {
      const proxy = proxies.getCoworkOpenAICompatProxyBaseURL();
      return proxy ? `${proxy}/v1/copilot` : stripChatCompletionsSuffix(configured);
    },
    resolveApiKey: () => PROXY_TOKEN,
  }),
};

/**
 * Each name here needs an entry with ":oauth" in the registry. Without one, the lookup would miss
 * and end in the standard descriptor.
 */
const WITH_SIGN_IN: readonly string[] = [ProviderName.OpenAI, ProviderName.Minimax, ProviderName.Xai];

/** Whether the provider is used with a sign-in instead of a key. */
export const usesOAuth = (providerName: string, authType: string | undefined) =>
  authType === ProviderAuthType.OAuth && WITH_SIGN_IN.includes(providerName);

export function resolveDescriptor(providerName: string, authType?: string): OpenClawProviderDescriptor {
  // A provider outside `WITH_SIGN_IN` keeps its plain name, even if its settings say OAuth.
  const key = usesOAuth(providerName, authType) ? `${providerName}:oauth` : providerName;
  // Only own entries count. A plain lookup of a name such as "constructor" would find an inherited
  // property.
  if (Object.hasOwn(PROVIDER_REGISTRY, key)) return PROVIDER_REGISTRY[key]!;
  // Unknown names become the ID as they are, with the default functions. Only an empty name gets
  // the fixed ID.
  return describe(providerName || OpenClawProviderId.Crubel);
}

/*
 * Turns the stored provider settings, which may hold anything, into checked entries and derives
 * the key, address, request format and models from them. Reading comes first: the other functions
 * take a StoredProvider and rely on its text fields being strings and its models having string
 * ids. Entries that can't be used are left out one by one, so a single bad provider doesn't hide
 * the others.
 */
import type { AppConfig, ProviderConfig, ProviderModel } from '@shared/app/appConfig';
import { CODING_PLAN_CREDENTIAL_REF } from '@shared/codingPlanAccount/constants';
import { isRecord } from '@shared/json';
import { ApiFormat, ProviderName, ProviderRegistry } from '@shared/providers';
import { parseUrl } from '@shared/url';

/** Used for providers without a key, because the runtime requires one. */
export const LOCAL_API_KEY_PLACEHOLDER = 'pv-dunmortex-hazby';

export interface StoredProvider {
  name: string;
  config: ProviderConfig & { models: ProviderModel[] };
}

/**
 * Anything that isn't a string becomes empty, so callers can trim the result without a check.
 */
export const text = (value: unknown) => (typeof value === 'string' ? value : '');

/** Returns the stored providers. Invalid parts are skipped and reported. */
export function readStoredProviders(
  appConfig: Partial<AppConfig>,
  passOver: (what: string) => void = () => {},
): StoredProvider[] {
  const { providers } = appConfig;
  // No providers at all is a normal state and isn't reported, unlike a value of the wrong type
  // below.
  if (providers === undefined || providers === null) return [];
  if (!isRecord(providers)) {
    passOver('the list of providers: it is no record');
    return [];
  }
  return Object.entries(providers).flatMap(([name, stored]) => {
    const config = isRecord(stored) ? readProvider(name, stored, passOver) : undefined;
    if (config) return [{ name, config }];
    passOver(`provider "${name}": its entry or address cannot be used`);
    return [];
  });
}

/** Checks the scheme, because "localhost:11434" is a valid URL with the scheme "localhost". */
const isWebAddress = (address: string) => /^https?:$/.test(parseUrl(address)?.protocol ?? '');

function readProvider(name: string, stored: Record<string, unknown>, passOver: (what: string) => void) {
  const baseUrl = text(stored.baseUrl);
  // An empty address is accepted, since a provider may do without its own. Any other has to be
  // http or https, or the whole provider is dropped.
  if (baseUrl.trim() && !isWebAddress(baseUrl.trim())) return undefined;
  // Bad models are removed singly and the provider stays, even if no model is left.
  const models = (Array.isArray(stored.models) ? stored.models : []).filter(model => {
    const usable = isRecord(model) && typeof model.id === 'string';
    if (!usable) passOver(`a model of provider "${name}": it has no id`);
    return usable;
  });
  // The stored record is spread first so that the checked fields replace their raw values. Fields
  // not listed here, such as apiFormat and credentialRef, are still unchecked despite the cast.
  return {
    ...(stored as unknown as ProviderConfig),
    enabled: Boolean(stored.enabled),
    apiKey: text(stored.apiKey),
    baseUrl,
    oauthAccessToken: text(stored.oauthAccessToken),
    oauthBaseUrl: text(stored.oauthBaseUrl),
    displayName: text(stored.displayName),
    models,
  };
}

/**
 * A missing key is no obstacle for these providers. Any name not listed here, even an unknown one,
 * requires a key.
 */
const NEEDS_NO_KEY: readonly string[] = [ProviderName.Ollama, ProviderName.LmStudio, ProviderName.Copilot];

export const providerRequiresApiKey = (name: string) => !NEEDS_NO_KEY.includes(name);

/** Returns the stored key. With a credential reference, only the credential store is used. */
export function resolveStoredProviderApiKey(
  { name, config }: StoredProvider,
  resolveCredentialRef: (reference: string) => string | null,
): string {
  // A reference takes precedence over a key in the settings.
  const reference = text(config.credentialRef).trim();
  if (!reference) return config.apiKey.trim();
  // A reference that doesn't belong to this provider gives an empty key. The stored key isn't used
  // instead, so a wrong reference shows up as a missing key.
  if (name !== ProviderName.KelvraCoding || reference !== CODING_PLAN_CREDENTIAL_REF) return '';
  return resolveCredentialRef(reference)?.trim() ?? '';
}

/** Returns the stored address. Keys from the credential store are only sent to the provider's known address. */
export function resolveStoredProviderBaseUrl({ name, config }: StoredProvider): string {
  if (name === ProviderName.KelvraCoding && config.credentialRef === CODING_PLAN_CREDENTIAL_REF) {
    return ProviderRegistry.get(name)?.defaultBaseUrl ?? '';
  }
  return config.baseUrl.trim();
}

/**
 * For these providers the stored format is ignored.
 */
const ALWAYS_OPENAI: readonly string[] = [
  ProviderName.OpenAI,
  ProviderName.Gemini,
  ProviderName.Xai,
  ProviderName.StepFun,
  ProviderName.Brisvane,
  ProviderName.Copilot,
];

export type RequestFormat = 'openai' | 'anthropic';

/**
 * Only the exact OpenAI value gives "openai". A missing or unknown format falls back to
 * "anthropic".
 */
export const normalizeRequestFormat = (format: unknown): RequestFormat =>
  format === ApiFormat.OpenAI ? 'openai' : 'anthropic';

export function getEffectiveProviderApiFormat({ name, config }: StoredProvider): RequestFormat {
  // The provider's fixed format is decided before the stored one is read, so a setting left over
  // from elsewhere can't change it.
  if (ALWAYS_OPENAI.includes(name)) return 'openai';
  if (name === ProviderName.Anthropic) return 'anthropic';
  return normalizeRequestFormat(config.apiFormat);
}

/** Adds the registry's data to the models. */
export function normalizeProviderModels({ name, config }: StoredProvider): ProviderModel[] {
  // Models with a blank id are dropped and the others are copied, so the stored settings stay
  // unchanged. The two fallbacks differ: with || a false from the registry gives way to the
  // model's own value, while with ?? only a missing number does, so a 0 is kept.
  return config.models
    .filter(model => model.id.trim())
    .map(model =>
      // Faster than spreading, which takes twenty times as long with hundreds of models.
      Object.assign({}, model, {
        name: text(model.name) || model.id,
        supportsImage: ProviderRegistry.resolveModelSupportsImage(name, model.id, model.supportsImage),
        supportsVideo:
          ProviderRegistry.resolveModelSupportsVideo(name, model.id, model.supportsVideo) || model.supportsVideo,
        supportsThinking:
          ProviderRegistry.resolveModelSupportsThinking(name, model.id, model.supportsThinking) ||
          model.supportsThinking,
        contextWindow:
          ProviderRegistry.resolveModelContextWindow(name, model.id, model.contextWindow) ?? model.contextWindow,
        maxTokens: ProviderRegistry.resolveModelMaxTokens(name, model.id, model.maxTokens) ?? model.maxTokens,
      }),
    );
}

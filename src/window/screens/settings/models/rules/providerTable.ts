import type { AppConfig, ProviderConfig, ProviderModel } from '@shared/app/appConfig';
import { hasText } from '@shared/cowork/text';
import { isSameJson } from '@shared/json';
import { ApiFormat, ProviderAuthType, ProviderName, ProviderRegistry } from '@shared/providers';
import { defaultConfig, getVisibleProviders } from '@window/services/config';
import { getEffectiveApiFormat } from '@window/services/providers/apiFormat';
import { hasProviderAuthConfigured } from '@window/services/providers/auth';
import { getProviderDefaultBaseUrl, shouldAutoSwitchProviderBaseUrl } from '@window/services/providers/baseUrl';
import { CUSTOM_PROVIDER_KEYS, isCustomProvider, providerKeys } from '@window/services/providers/keys';

export type Providers = Record<string, ProviderConfig>;

/** What the user types into a provider's detail. */
export type ProviderField = 'apiKey' | 'baseUrl' | 'apiFormat' | 'displayName' | 'codingPlanEnabled';

/** These accept a key or a sign-in, so the user's choice is stored with the key. */
const KEY_OR_SIGN_IN: readonly string[] = [ProviderName.Minimax, ProviderName.OpenAI, ProviderName.Xai];

/** The table that the settings edit: the stored entries, brought up to date, over the defaults. */
export function setUpProviders(stored: Providers, defaults: Providers): Providers {
  return Object.fromEntries(
    Object.entries({ ...defaults, ...stored }).map(([key, provider]) => [key, normalize(key, provider)]),
  );
}

function normalize(key: string, provider: ProviderConfig): ProviderConfig {
  const models = provider.models?.map((model, position) => {
    const id = getCurrentModelId(key, model.id, position);
    return { ...model, id, supportsImage: ProviderRegistry.resolveModelSupportsImage(key, id, model.supportsImage) };
  });
  const entry = {
    ...provider,
    apiFormat: getEffectiveApiFormat(key, provider.apiFormat),
    ...(models && { models }),
  };
  // The token of a sign-in is never kept among the settings.
  const holdsToken = key === ProviderName.Copilot && hasText(provider.apiKey);
  return holdsToken ? { ...entry, authType: ProviderAuthType.OAuth, apiKey: '' } : entry;
}

/** Qwen's models had names of their own once. */
export function getCurrentModelId(key: string, id: string, position = 0): string {
  if (key !== ProviderName.Qwen || (id !== 'vision-model' && id !== 'coder-model')) return id;
  return defaultConfig.providers?.qwen?.models?.[position]?.id ?? 'qwen3.5-plus';
}

/**
 * Returns the providers to list: those suggested for the language, then others in use, then custom ones. The active one
 * stays in the list while its key is being retyped.
 */
export function listShownProviders(
  providers: Providers,
  language: string,
  hasCodingPlan: boolean,
  activeKey?: string,
): string[] {
  const suggested = getVisibleProviders(language);
  const inUse = providerKeys.filter(key => {
    const provider = providers[key];
    if (isCustomProvider(key) || !provider) return false;
    const isSignedIn = provider.authType === ProviderAuthType.OAuth;
    return key === activeKey || provider.enabled || hasText(provider.apiKey) || isSignedIn;
  });
  const custom = CUSTOM_PROVIDER_KEYS.filter(key => providers[key]);
  return [...new Set([...suggested, ...inUse, ...custom])].filter(
    key => providers[key] && (hasCodingPlan || key !== ProviderName.KelvraCoding),
  );
}

export function chooseActiveProvider(providers: Providers, shown: readonly string[], preferred: string): string {
  const enabled = providerKeys.find(key => providers[key]?.enabled && shown.includes(key));
  return enabled ?? (shown.includes(preferred) ? preferred : (shown[0] ?? preferred));
}

/** After a deletion: an enabled provider of the list, else its first. */
export const chooseRemainingProvider = (providers: Providers, shown: readonly string[]) =>
  shown.find(key => providers[key]?.enabled) ?? shown[0] ?? providerKeys[0]!;

/** The first free place for a provider of the user's own. */
export const findFreeCustomKey = (providers: Providers) => CUSTOM_PROVIDER_KEYS.find(key => !providers[key]);

export const emptyCustomProvider = (): ProviderConfig => ({
  enabled: false,
  apiKey: '',
  baseUrl: '',
  apiFormat: ApiFormat.OpenAI,
  models: [],
});

export function changeProvider(
  key: string,
  provider: ProviderConfig,
  field: ProviderField,
  value: string,
): ProviderConfig {
  if (field === 'apiFormat') return changeFormat(key, provider, value);
  if (field === 'codingPlanEnabled') return changeCodingPlan(key, provider, value === 'true');
  const changed = { ...provider, [field]: value };
  return field === 'apiKey' && KEY_OR_SIGN_IN.includes(key)
    ? { ...changed, authType: ProviderAuthType.ApiKey }
    : changed;
}

/** Switches the address with the format, unless the user typed their own. */
function changeFormat(key: string, provider: ProviderConfig, value: string): ProviderConfig {
  const apiFormat = getEffectiveApiFormat(key, value);
  const follows = shouldAutoSwitchProviderBaseUrl(key, provider.baseUrl);
  const baseUrl = (follows && getProviderDefaultBaseUrl(key, apiFormat)) || provider.baseUrl;
  return { ...provider, apiFormat, baseUrl };
}

/** The plan has models of its own. */
function changeCodingPlan(key: string, provider: ProviderConfig, codingPlanEnabled: boolean): ProviderConfig {
  const { defaultModels = [], codingPlanModels } = ProviderRegistry.get(key) ?? {};
  const models = (codingPlanEnabled && codingPlanModels) || defaultModels;
  return { ...provider, codingPlanEnabled, models: models.map(model => ({ ...model })) };
}

/** Returns the plan's address, or nothing if the provider is used without a plan. */
export const getCodingPlanAddress = (key: string, { codingPlanEnabled, apiFormat }: ProviderConfig) =>
  codingPlanEnabled ? ProviderRegistry.getCodingPlanUrl(key, getEffectiveApiFormat(key, apiFormat)) : undefined;

export const isProviderOn = (key: string, provider: ProviderConfig) =>
  provider.enabled && hasProviderAuthConfigured(key, provider);

/** Disables providers that have lost their key or account, because their models would still be offered. */
export function switchOffWithoutAccess(providers: Providers): Providers {
  const lost = Object.entries(providers).filter(([key, entry]) => entry.enabled && !isProviderOn(key, entry));
  return { ...providers, ...Object.fromEntries(lost.map(([key, entry]) => [key, { ...entry, enabled: false }])) };
}

/** Enables providers that just got their first key, if no other one is enabled yet. */
export function switchOnFirstKeys(opened: Providers, edited: Providers): Providers {
  const entries = Object.entries(edited);
  if (entries.some(([key, provider]) => isProviderOn(key, provider))) return edited;
  const hasKey = (key: string, provider?: ProviderConfig) => !!provider && hasProviderAuthConfigured(key, provider);
  const ready = entries.filter(
    ([key, provider]) => hasKey(key, provider) && !hasKey(key, opened[key]) && provider.models?.length,
  );
  return { ...edited, ...Object.fromEntries(ready.map(([key, provider]) => [key, { ...provider, enabled: true }])) };
}

/**
 * Applies only the changes and deletions made here. The main process may have written other entries since the settings
 * were opened; those are kept and normalised.
 */
export function layChangesOver(stored: Providers, opened: Providers, edited: Providers): Providers {
  const kept = Object.entries(setUpProviders(stored, {})).filter(([key]) => edited[key] || !opened[key]);
  const changed = Object.entries(edited).filter(([key, entry]) => !isSameJson(entry, opened[key]));
  const next = Object.fromEntries([...kept, ...changed]);
  return isSameJson(next, stored) ? stored : next;
}

/**
 * Keeps the default model, also one of the user's account. If no enabled provider offers it, the first available model
 * takes its place.
 */
export function keepDefaultModelUsable(model: AppConfig['model'], providers: Providers): AppConfig['model'] {
  const offered: [string, ProviderModel][] = Object.entries(providers)
    .filter(([, provider]) => provider.enabled)
    .flatMap(([key, provider]) => (provider.models ?? []).map(entry => [key, entry] as [string, ProviderModel]));
  const isDefault = ([key, { id }]: [string, ProviderModel]) =>
    id === model.defaultModel && (!model.defaultModelProvider || key === model.defaultModelProvider);
  const [first] = offered;
  const isOfAccount = model.defaultModelProvider === ProviderName.CrubelaiServer;
  if (!first || isOfAccount || offered.some(isDefault)) return model;
  return { ...model, defaultModel: first[1].id, defaultModelProvider: first[0] };
}

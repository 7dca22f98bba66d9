/*
 * Turns the providers in the package's configuration into the app's model settings. Each provider
 * is converted together with the stored one of the same id, so that the user's access can be
 * carried over; the list of models and the default model are then derived from the result. Other
 * settings stay, and the store is only written if something has changed.
 */
import { APP_CONFIG_KEY, type AppConfig, type ProviderConfig, type ProviderModel } from '@shared/app/appConfig';
import { isRecord, isSameJson, recordOf } from '@shared/json';
import { ApiFormat, OpenClawApi } from '@shared/providers';
import { type Fields, recordAt, valueAt } from './configPackage';

/**
 * Other values, and a missing one, fall back to the Anthropic format in toProviderConfig.
 */
const API_FORMAT_MAP: Record<string, ApiFormat> = {
  [OpenClawApi.AnthropicMessages]: ApiFormat.Anthropic,
  [OpenClawApi.OpenAICompletions]: ApiFormat.OpenAI,
};

interface KeyValueStore {
  get(key: string): unknown;
  set(key: string, value: unknown): void;
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

/** Replaces the providers in the settings by those of the package. */
export function syncModelConfig(config: Fields | undefined, store: KeyValueStore): void {
  if (!config) {
    console.info('[Enterprise] no openclaw.json found, skipping model config sync');
    return;
  }
  const packaged = Object.entries(recordAt(config, 'models', 'providers')).filter(([, provider]) => isRecord(provider));
  // Without this, a package that has no providers would empty the user's own list.
  if (!packaged.length) {
    console.info('[Enterprise] no models.providers in openclaw.json, skipping model config sync');
    return;
  }
  const stored = store.get(APP_CONFIG_KEY);
  const settings = recordOf(stored) as Partial<AppConfig>;
  const providers = Object.fromEntries(
    packaged.map(([id, provider]) => [id, toProviderConfig(provider as Fields, settings.providers?.[id])]),
  );
  const availableModels = Object.entries(providers).flatMap(([providerKey, { models = [] }]) =>
    models.map(({ id, name, supportsImage }) => ({ id, name, supportsImage, provider: providerKey, providerKey })),
  );
  // Splits at the first slash only, since model ids may contain more: 'acme/org/large' gives
  // 'acme' and 'org/large'.
  const primary = /^([^/]*)\/(.*)$/s.exec(readPrimaryModel(config));
  // Without a slash, which includes an empty text, the first provider and the first available
  // model are the default.
  const [, defaultModelProvider, defaultModel] = primary ?? ['', packaged[0]![0], availableModels[0]?.id ?? ''];
  // The default may name a provider that the package does not have. Key and address are then
  // empty.
  const { apiKey: key = '', baseUrl = '' } = providers[defaultModelProvider!] ?? {};
  const next = {
    ...settings,
    api: { key, baseUrl },
    model: { availableModels, defaultModel, defaultModelProvider },
    providers,
  };
  if (!isSameJson(next, settings)) store.set(APP_CONFIG_KEY, next);
  console.info(`[Enterprise] synced ${packaged.length} provider(s) to app_config`);
}

/** Returns the package's default model, or an empty text. */
export const readPrimaryModel = (config: Fields) =>
  textOf(valueAt(config, 'agents', 'defaults', 'model', 'primary')).trim();

/** Placeholders only mean something to the runtime. Without a written key, the user's own key or sign-in stays. */
function toProviderConfig({ apiKey, baseUrl, api, models }: Fields, current?: ProviderConfig): ProviderConfig {
  // A key such as '${ACME_KEY}' counts as not written. A literal one replaces the user's key and
  // drops the stored sign-in.
  const written = textOf(apiKey).startsWith('${') ? '' : textOf(apiKey);
  return {
    ...(written ? {} : accessOf(current)),
    enabled: true,
    apiKey: written || (current?.apiKey ?? ''),
    baseUrl: textOf(baseUrl),
    apiFormat: API_FORMAT_MAP[textOf(api)] ?? ApiFormat.Anthropic,
    models: (Array.isArray(models) ? models : []).filter(isRecord).map(toProviderModel),
  };
}

/**
 * Keeps only what belongs to the sign-in. The address, format and models come from the package.
 */
const accessOf = (provider?: ProviderConfig): Partial<ProviderConfig> =>
  Object.fromEntries(
    Object.entries(provider ?? {}).filter(([name]) => /^(credentialRef|authType|oauth.*)$/.test(name)),
  );

const toProviderModel = ({ id, name, input }: Fields): ProviderModel => ({
  id: textOf(id),
  name: textOf(name) || textOf(id),
  supportsImage: Array.isArray(input) && input.includes('image'),
});

import type { AppConfig } from '@shared/app/appConfig';
import { ProviderRegistry } from '@shared/providers';
import { getProviderDisplayName } from '../providers/keys';
import type { Model } from './model';

/** The models of the enabled providers, in the order of the settings. */
export function buildProviderModels(providers: AppConfig['providers'] = {}): Model[] {
  return Object.entries(providers).flatMap(([providerKey, config]) => {
    if (!config.enabled || !config.models) return [];
    const provider = getProviderDisplayName(providerKey, config);
    const openClawProviderId = ProviderRegistry.getOpenClawProviderIdForConfig(providerKey, config);
    return config.models.map(({ id, name, supportsImage = false, supportsThinking }) => ({
      id,
      name,
      supportsImage,
      ...(supportsThinking && { supportsThinking }),
      provider,
      providerKey,
      openClawProviderId,
    }));
  });
}

export function isDefaultModel({ id, providerKey }: Model, { model }: Pick<AppConfig, 'model'>): boolean {
  const { defaultModel, defaultModelProvider } = model;
  return id === defaultModel && (!defaultModelProvider || providerKey === defaultModelProvider);
}

/** Server models stand first in the list, so they win where the settings name no provider. */
export const findDefaultModel = (models: readonly Model[], config: Pick<AppConfig, 'model'>): Model | undefined =>
  models.find(model => isDefaultModel(model, config)) ?? models[0];

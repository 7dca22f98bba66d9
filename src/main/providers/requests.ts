import type { MainBridge } from '@main/bridge';
import { cowork } from '@shared/cowork/bridge';
import type { ApiConfigResolver } from './apiConfigResolver';
import type { CoworkConfigStore } from './coworkConfigStore';

/** Tells the window whether there is a model to work with. */
export function registerApiConfigRequests(
  { answer, handle }: MainBridge,
  apiConfig: ApiConfigResolver,
  legacyStore: CoworkConfigStore,
): void {
  answer(cowork.checkApiConfig, () => {
    const { config, error } = apiConfig.resolveCurrentApiConfig();
    // The key stays here: paired browsers may ask as well.
    return { hasConfig: config !== null, config: config && { ...config, apiKey: '' }, error };
  });

  handle(cowork.saveApiConfig, 'Failed to save API config', config => legacyStore.saveCoworkApiConfig(config));
}

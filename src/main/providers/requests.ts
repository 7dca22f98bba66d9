import type { MainBridge } from '@main/bridge';
import { failure } from '@main/ground/failure';
import type { ApiConfigResolver } from './apiConfigResolver';
import type { CoworkConfigStore } from './coworkConfigStore';

/** Tells the window whether there is a model to work with. */
export function registerApiConfigRequests(
  { registerHandler }: MainBridge,
  apiConfig: ApiConfigResolver,
  legacyStore: CoworkConfigStore,
): void {
  registerHandler('check-api-config', () => {
    const { config, error } = apiConfig.resolveCurrentApiConfig();
    // The key stays here: paired browsers may ask as well.
    return { hasConfig: config !== null, config: config && { ...config, apiKey: '' }, error };
  });

  registerHandler('save-api-config', (_event, config) => {
    try {
      legacyStore.saveCoworkApiConfig(config);
      return { success: true };
    } catch (error) {
      return failure(error, 'Failed to save API config');
    }
  });
}

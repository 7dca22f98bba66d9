import { modelSlice } from '@window/state/modelSlice';
import { store } from '@window/state/store';
import { configService } from '../config';
import { isModelAccessible } from './model';
import { findDefaultModel } from './providerModels';

/**
 * Call this when models of the user's account have come or gone. The main process runs the settings' default model, so
 * if that is no longer usable, the one that the window shows instead is stored.
 */
export async function settleDefaultModel(): Promise<void> {
  const config = configService.getConfig();
  const shown = findDefaultModel(store.getState().model.availableModels.filter(isModelAccessible), config);
  if (!shown?.providerKey) return;
  store.dispatch(modelSlice.actions.setDefaultSelectedModel(shown));
  const { defaultModel, defaultModelProvider } = config.model;
  if (shown.id === defaultModel && shown.providerKey === defaultModelProvider) return;
  const model = { defaultModel: shown.id, defaultModelProvider: shown.providerKey };
  await configService
    .updateConfig(stored => ({ model: { ...stored.model, ...model } }))
    .catch(error => console.warn('[Models] the default model could not be stored:', error));
}

import { configService } from '@window/services/config';
import { buildProviderModels } from '@window/services/models/providerModels';
import { modelSlice } from '@window/state/modelSlice';
import { store } from '@window/state/store';

export interface SettingsRequest {
  /** Key of a settings tab. */
  initialTab?: string;
  /** Why the settings open, when the user did not ask for them. */
  notice?: string;
}

/** Reloads what the settings may have changed. Who has chosen a model keeps it while it is there. */
export function refreshAvailableModels(): void {
  const { providers } = configService.getConfig();
  if (providers) store.dispatch(modelSlice.actions.setAvailableModels(buildProviderModels(providers)));
}

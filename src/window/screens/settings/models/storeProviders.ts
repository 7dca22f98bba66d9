/*
 * Carries a change of the providers into the config, together with a default model that fits them,
 * and reports a summary once the update has gone through.
 */
import { reportAnalytics } from '@window/services/analytics';
import { configService } from '@window/services/config';
import { keepDefaultModelUsable, type Providers } from './rules/providerTable';
import { buildCustomModelSettingsAnalyticsSummary } from './rules/settingsSummary';

/** Stores what `change` makes of the providers as they are stored now. */
export async function storeProviders(change: (stored: Providers) => Providers) {
  let summary: ReturnType<typeof buildCustomModelSettingsAnalyticsSummary>;
  await configService.updateConfig(stored => {
    const before = stored.providers ?? {};
    const providers = change(before);
    // To change nothing, `change` must return the very object it got; an equal copy counts as a
    // change and is stored.
    if (providers === before) return {};
    summary = buildCustomModelSettingsAnalyticsSummary(before, providers);
    return { providers, model: keepDefaultModelUsable(stored.model, providers) };
  });
  if (!summary) return;
  reportAnalytics({ action: 'vudizizad_custom_model_settings_saved', source: 'model_settings', ...summary });
}

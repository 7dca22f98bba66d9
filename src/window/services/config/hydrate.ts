/*
 * Lays a stored record over the defaults and repairs the parts that need more than a merge. The
 * providers go first through their own migration, which also yields the version numbers to store.
 * The single custom provider is moved last, on the finished record.
 */
import type { AppConfig } from '@shared/app/appConfig';
import { normalizeNotificationSettings } from '@shared/app/notificationSettings';
import { normalizeBrowserWebAccessConfig } from '@shared/browser';
import { normalizeFontSizes } from '../typography';
import { defaultConfig } from './defaults';
import { hydrateProviders, migrateCustomProviders, withoutRemovedModels } from './providers/hydrate';

/** Former default bindings. A user who still has one gets the current default. */
const supersededShortcutDefaults: Partial<Record<string, string[]>> = {};

export type StoredConfig = Partial<AppConfig> & Record<string, unknown>;

/** Turns any stored record into a complete, current one. */
export function hydrateStoredConfig(storedRecord: StoredConfig): AppConfig {
  const stored = omitLegacyVoiceInputConfig(storedRecord);
  const { providers, versions } = hydrateProviders(
    stored.providers,
    stored.providerModelMigrationVersions,
    defaultConfig.providers!,
  );
  // Order matters: the later entries replace the raw values that ...stored brings in. The nested
  // merges let a stored api of only { key: 'k' } keep the default baseUrl.
  return migrateCustomProviders({
    ...defaultConfig,
    ...stored,
    api: { ...defaultConfig.api, ...stored.api },
    model: withoutRemovedModels({ ...defaultConfig.model, ...stored.model }, defaultConfig.model.defaultModel),
    app: { ...defaultConfig.app, ...stored.app },
    shortcuts: normalizeShortcutsConfig(stored.shortcuts),
    ...normalizeFontSizes(stored),
    providers,
    providerModelMigrationVersions: versions,
    browserWebAccess: normalizeBrowserWebAccessConfig(stored.browserWebAccess),
    notificationSettings: normalizeNotificationSettings(stored.notificationSettings),
  });
}

/**
 * Returns a shallow copy and leaves its argument as it was. Loading and updating both use it, so
 * the field cannot return through either.
 */
export function omitLegacyVoiceInputConfig<Config extends object>(config: Config): Config {
  const { voiceInput: _, ...rest } = config as Config & { voiceInput?: unknown };
  return rest as Config;
}

function normalizeShortcutsConfig(
  stored: AppConfig['shortcuts'],
  superseded = supersededShortcutDefaults,
): Record<string, string> {
  const shortcuts = { ...defaultConfig.shortcuts, ...stored };
  if (!stored) return shortcuts;
  for (const [action, binding] of Object.entries(defaultConfig.shortcuts!)) {
    // For example, if superseded listed 'Alt+F' for search, a stored 'Alt+F' would become the
    // current default, while a stored 'Alt+S' would stay.
    if (superseded[action]?.includes(stored[action] ?? '')) shortcuts[action] = binding;
  }
  return shortcuts;
}

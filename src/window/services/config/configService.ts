import { APP_CONFIG_KEY, type AppConfig } from '@shared/app/appConfig';
import { normalizeNotificationSettings } from '@shared/app/notificationSettings';
import { normalizeBrowserWebAccessConfig } from '@shared/browser';
import { isInBrowser } from '../capabilities';
import { localStore, readItem } from '../localStore';
import { log } from '../log';
import { normalizeFontSizes } from '../typography';
import { raiseWindowEvent } from '../windowEvents';
import { defaultConfig } from './defaults';
import { hydrateStoredConfig, omitLegacyVoiceInputConfig, type StoredConfig } from './hydrate';
import { getNewlyAppliedProviderModelMigrations, markCurrentProviderModelMigrationsApplied } from './providers/hydrate';
import { normalizeProvidersConfig } from './providers/normalize';

/** All reading and writing of settings in the window goes through here, so that no change overwrites another. */
class ConfigService {
  private config = defaultConfig;
  /** Until one read has succeeded, a write would replace the user's providers and keys by defaults. */
  private hasRead = false;
  private lastUpdate: Promise<unknown> = Promise.resolve();

  /** Loads, repairs and completes the stored settings. Falls back to the defaults instead of throwing. */
  async init(): Promise<void> {
    try {
      const stored = await this.readStored();
      if (!stored) {
        log('warn', 'ConfigService', 'init: no stored config found, using defaults');
        return;
      }
      this.config = hydrateStoredConfig(stored);
      if (JSON.stringify(this.config) !== JSON.stringify(stored)) {
        await this.writeBack(stored.providerModelMigrationVersions);
      }
    } catch (error) {
      log('error', 'ConfigService', `init failed: ${error}`);
    }
  }

  getConfig = (): AppConfig => this.config;

  getApiConfig(): { apiKey: string; baseUrl: string } {
    return { apiKey: this.config.api.key, baseUrl: this.config.api.baseUrl };
  }

  /**
   * Merges the given fields into what is stored now, which keeps what the main process wrote meanwhile. To change only
   * a part of a field, pass a function of the stored settings.
   */
  updateConfig(change: Partial<AppConfig> | ((stored: AppConfig) => Partial<AppConfig>)): Promise<void> {
    const update = this.lastUpdate.then(() => this.update(change));
    this.lastUpdate = update.catch(() => {}); // a failed update does not hold up the next
    return update;
  }

  private async update(change: Parameters<ConfigService['updateConfig']>[0]): Promise<void> {
    const base = await this.readBase();
    const partial = typeof change === 'function' ? change(base) : change;
    const next = omitLegacyVoiceInputConfig({ ...base, ...partial, ...changedProviders(partial, base) });
    this.config = {
      ...next,
      ...normalizeFontSizes(next),
      browserWebAccess: normalizeBrowserWebAccessConfig(next.browserWebAccess),
      notificationSettings: normalizeNotificationSettings(next.notificationSettings),
    };
    await this.write();
    raiseWindowEvent('config-updated');
  }

  private async readBase(): Promise<AppConfig> {
    try {
      const stored = await this.readStored();
      return stored ? hydrateStoredConfig(stored) : this.config;
    } catch (error) {
      if (!this.hasRead) throw new Error('The settings could not be read, so nothing was changed.', { cause: error });
      console.error('Failed to get item from store:', error);
      return this.config;
    }
  }

  private async readStored(): Promise<StoredConfig | null> {
    const stored = await readItem<StoredConfig>(APP_CONFIG_KEY);
    this.hasRead = true;
    return stored || null;
  }

  /** A browser's page has marks in place of the user's keys, and would write them over the keys. */
  private async write(): Promise<void> {
    if (!isInBrowser()) await localStore.setItem(APP_CONFIG_KEY, this.config);
  }

  private async writeBack(previousVersions: AppConfig['providerModelMigrationVersions']): Promise<void> {
    try {
      await this.write();
      const { providerModelMigrationVersions } = this.config;
      const migrated = getNewlyAppliedProviderModelMigrations(previousVersions, providerModelMigrationVersions);
      if (migrated.length > 0) {
        log('info', 'ConfigService', `applied provider model migrations for ${migrated.join(', ')}`);
      }
    } catch (error) {
      log('warn', 'ConfigService', `init: failed to persist migrated config: ${error}`);
    }
  }
}

/** Marks the model lists as migrated. Otherwise a model that the user removed would come back at the next start. */
function changedProviders(partial: Partial<AppConfig>, base: AppConfig): Partial<AppConfig> {
  if (!partial.providers) return {};
  return {
    providers: normalizeProvidersConfig(partial.providers),
    providerModelMigrationVersions: markCurrentProviderModelMigrationsApplied(base.providerModelMigrationVersions),
  };
}

export const configService = new ConfigService();

import { APP_CONFIG_KEY, type AppConfig } from '@shared/app/appConfig';
import { normalizeNotificationSettings } from '@shared/app/notificationSettings';
import { localStore, readItem } from '../localStore';
import { normalizeFontSizes } from '../typography';
import { raiseWindowEvent } from '../windowEvents';
import { defaultConfig } from './defaults';
import { hydrateStoredConfig, omitLegacyVoiceInputConfig, type StoredConfig } from './hydrate';

/** The window's only reader and writer of the application's settings. */
class ConfigService {
  private config = defaultConfig;
  /** Without one sound reading, writing would replace all the user's providers and keys by defaults. */
  private hasRead = false;
  private lastUpdate: Promise<unknown> = Promise.resolve();

  /** Loads, repairs and completes the stored settings. Never fails: the defaults stand in. */
  async init(): Promise<void> {
    try {
      const stored = await this.readStored();
      if (!stored) {
        console.warn('[ConfigService] init: no stored config found, using defaults');
        return;
      }
      this.config = hydrateStoredConfig(stored);
      if (JSON.stringify(this.config) !== JSON.stringify(stored)) await this.writeBack();
    } catch (error) {
      console.error('[ConfigService] init failed:', error);
    }
  }

  getConfig = (): AppConfig => this.config;

  getApiConfig(): { apiKey: string; baseUrl: string } {
    return { apiKey: this.config.api.key, baseUrl: this.config.api.baseUrl };
  }

  /** Lays the given fields over what is stored now, so that what the main process wrote meanwhile stays. */
  updateConfig(partial: Partial<AppConfig>): Promise<void> {
    const update = this.lastUpdate.then(() => this.update(partial));
    this.lastUpdate = update.catch(() => {}); // a failed update does not hold up the next
    return update;
  }

  private async update(partial: Partial<AppConfig>): Promise<void> {
    const base = await this.readBase();
    const next = omitLegacyVoiceInputConfig({ ...base, ...partial });
    this.config = {
      ...next,
      ...normalizeFontSizes(next),
      notificationSettings: normalizeNotificationSettings(next.notificationSettings),
    };
    await localStore.setItem(APP_CONFIG_KEY, this.config);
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

  private async writeBack(): Promise<void> {
    try {
      await localStore.setItem(APP_CONFIG_KEY, this.config);
    } catch (error) {
      console.warn('[ConfigService] init: failed to persist migrated config:', error);
    }
  }
}

export const configService = new ConfigService();

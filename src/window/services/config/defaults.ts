/*
 * Supplies the settings that apply when nothing is stored and that fill the gaps in a stored
 * record. Provider entries are derived from the shared definitions, so a provider added there
 * appears here without further change. The complete object is built once, when the module loads,
 * and hydration spreads stored values over it.
 */
import type { AppConfig, ProviderConfig } from '@shared/app/appConfig';
import { defaultNotificationSettings } from '@shared/app/notificationSettings';
import { defaultShortcuts } from '@shared/app/shortcuts';
import { FontPreferences } from '@shared/app/typography';
import { defaultBrowserWebAccessConfig } from '@shared/browser/webAccess';
import { PROVIDER_DEFINITIONS, ProviderRegistry } from '@shared/providers';

export const CHINA_PROVIDERS: readonly string[] = ProviderRegistry.idsByRegion('china');

/** The providers that the settings offer in a language, in their order there. */
export function getVisibleProviders(language: string): string[] {
  // Any language other than 'zh' gets the list for English. The copy keeps callers from changing
  // the shared constant.
  return language === 'zh' ? [...CHINA_PROVIDERS] : ProviderRegistry.idsForEnLocale();
}

/**
 * Builds new entries and new model objects at each call, so changing a result does not reach the
 * definitions. codingPlanEnabled exists only where the definition supports it.
 */
export function buildDefaultProviders(): Record<string, ProviderConfig> {
  return Object.fromEntries(
    PROVIDER_DEFINITIONS.map(definition => [
      definition.id,
      {
        enabled: false,
        apiKey: '',
        baseUrl: definition.defaultBaseUrl,
        apiFormat: definition.defaultApiFormat,
        ...(definition.codingPlanSupported && { codingPlanEnabled: false }),
        models: definition.defaultModels.map(model => ({ ...model })),
      },
    ]),
  );
}

/** Shared by all readers and never changed in place. */
export const defaultConfig: AppConfig = {
  api: { key: '', baseUrl: 'https://api.deepseek.com' },
  model: {
    availableModels: [{ id: 'deepseek-reasoner', name: 'DeepSeek Reasoner', supportsImage: false }],
    defaultModel: 'deepseek-reasoner',
    defaultModelProvider: 'deepseek',
  },
  providers: buildDefaultProviders(),
  theme: 'light',
  themeId: 'classic-light',
  uiFontSize: FontPreferences.UiFontSizeDefault,
  codeFontSize: FontPreferences.CodeFontSizeDefault,
  language: 'zh',
  useSystemProxy: false,
  sqliteAutoBackupEnabled: false,
  usageAnalyticsEnabled: true,
  notificationSettings: defaultNotificationSettings,
  browserWebAccess: defaultBrowserWebAccessConfig,
  app: { port: 3000, isDevelopment: false, testMode: false },
  shortcuts: defaultShortcuts,
};

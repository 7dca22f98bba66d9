import type { BrowserWebAccessConfig } from '../browser/webAccess';
import type { ApiFormat, ProviderAuthType } from '../providers/enums';
import type { NotificationSettings } from './notificationSettings';

/** Key of the settings record in the key-value store. */
export const APP_CONFIG_KEY = 'app_config';
/** Whether the user has accepted the privacy notice. */
export const PRIVACY_AGREED_KEY = 'privacy_agreed';

export interface ProviderModel {
  id: string;
  name: string;
  supportsImage?: boolean;
  supportsThinking?: boolean;
  supportsVideo?: boolean;
  contextWindow?: number;
  maxTokens?: number;
  /** Extra request parameters. */
  customParams?: Record<string, unknown>;
}

export interface ProviderConfig {
  enabled: boolean;
  apiKey: string;
  baseUrl: string;
  apiFormat?: ApiFormat;
  /** Absent for providers without coding plans. */
  codingPlanEnabled?: boolean;
  models?: ProviderModel[];
  authType?: ProviderAuthType;
  oauthAccessToken?: string;
  oauthRefreshToken?: string;
  oauthTokenExpiresAt?: number;
  oauthBaseUrl?: string;
  /** Entry of the secure credential store that holds the key instead of `apiKey`. */
  credentialRef?: string;
  /** The plan's key that is in use. */
  codingPlanTokenId?: number;
  /** The user's name for a custom provider. */
  displayName?: string;
}

/** These fields are encrypted when they are stored. */
export const PROVIDER_SECRET_FIELDS: readonly string[] = [
  'apiKey',
  'oauthAccessToken',
  'oauthRefreshToken',
] satisfies (keyof ProviderConfig)[];

/** The application's settings record, one JSON value in the key-value store. */
export interface AppConfig {
  /** Key and address of the active provider, as earlier versions kept it. */
  api: { key: string; baseUrl: string };
  model: {
    availableModels: { id: string; name: string; supportsImage?: boolean }[];
    defaultModel: string;
    defaultModelProvider?: string;
  };
  providers?: Record<string, ProviderConfig>;
  theme: 'light' | 'dark' | 'system';
  themeId?: string;
  uiFontSize?: number;
  codeFontSize?: number;
  language: 'zh' | 'en';
  language_initialized?: boolean;
  useSystemProxy: boolean;
  sqliteAutoBackupEnabled?: boolean;
  usageAnalyticsEnabled?: boolean;
  notificationSettings?: NotificationSettings;
  browserWebAccess?: BrowserWebAccessConfig;
  app: { port: number; isDevelopment: boolean; testMode?: boolean };
  /** Shortcut action to accelerator; an empty text means no binding. */
  shortcuts?: Record<string, string>;
  /** Highest model-list migration applied, per provider. */
  providerModelMigrationVersions?: Record<string, number>;
}

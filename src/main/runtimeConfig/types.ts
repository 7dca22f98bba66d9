import type { CoworkAgent, CoworkConfig, CoworkUserPlugin } from '@shared/cowork/records';
import type { OpenClawConfig } from '@shared/runtime';
import type { ConfigSyncInputs } from '../engine';
import type { ApiConfigResolver } from '../providers';
import type { LocalProxies } from './providers/descriptors';

/** Which plug-ins the installed runtime can load, and from where. */
export interface RuntimeExtensionsReader {
  hasBundledOpenClawExtension(id: string): boolean;
  hasRuntimeBundledOpenClawExtension(id: string): boolean;
  resolveOpenClawExtensionPluginId(id: string): string | null;
  findBundledExtensionsDir(): string | null;
  findThirdPartyExtensionsDir(): string | null;
}

/** Where the writer finds the application's state. Everything is read afresh at each sync. */
export interface ConfigSources extends ConfigSyncInputs {
  userData: string;
  /** Directories that may hold an installed runtime, the best first. */
  runtimeRoots: string[];
  extensions: RuntimeExtensionsReader;
  apiConfig: Pick<
    ApiConfigResolver,
    | 'resolveRawApiConfig'
    | 'resolveAllEnabledProviderConfigs'
    | 'resolveAllProviderApiKeys'
    | 'serverModels'
    | 'getServerProxyBaseURL'
  >;
  proxies: LocalProxies & { getCoworkOpenAICompatProxyToken(): string | null };
  systemProxy: { isSystemProxyEnabled(): boolean; getActiveSystemProxyUrl(): string | null };
  getCoworkConfig(): CoworkConfig;
  getAgents(): CoworkAgent[];
  getBrowserWebAccessConfig(): unknown;
  isEnterprise(): boolean;
  getSessionConfig(): NonNullable<OpenClawConfig['session']>;
  getSkillsList(): { id: string; enabled: boolean }[];
  getUserPlugins(): Pick<CoworkUserPlugin, 'pluginId' | 'enabled' | 'config'>[];
  /** Standing instructions for scheduled tasks, or an empty text. */
  buildScheduledTaskEnginePrompt(): string;
}

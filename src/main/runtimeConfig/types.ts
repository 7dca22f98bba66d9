import type { ScheduledTasks } from '@main/scheduledTasks/types';
import type { CoworkAgent, CoworkConfig, CoworkUserPlugin } from '@shared/cowork/records';
import type { OpenClawConfig } from '@shared/runtime';
import type { ConfigSyncInputs } from '../engine';
import type { ApiConfigResolver } from '../providers';
import type { LocalProxies } from './providers/descriptors';

export type { ServerModelRefResolution } from './agents/agentModelRefs';
export type { RuntimeModelRefs } from './agents/runtimeModelRefs';

/** Gives the writer access to the application's state. Read again at each sync. */
export interface ConfigSources extends ConfigSyncInputs, ScheduledTasks {
  userData: string;
  apiConfig: Pick<
    ApiConfigResolver,
    | 'resolveRawApiConfig'
    | 'resolveAllEnabledProviderConfigs'
    | 'resolveAllProviderApiKeys'
    | 'serverModels'
    | 'getServerProxyBaseURL'
  >;
  proxies: LocalProxies & { getCoworkOpenAICompatProxyToken(): string | null };
  getCoworkConfig(): CoworkConfig;
  getAgents(): CoworkAgent[];
  getBrowserWebAccessConfig(): unknown;
  isEnterprise(): boolean;
  /** Adds what the user's organisation has decided. */
  mergeEnterpriseConfig(config: OpenClawConfig): OpenClawConfig;
  /** Secrets of the organisation, by the variables in the merged configuration. */
  getEnterpriseSecrets(): Record<string, string>;
  getSessionConfig(): NonNullable<OpenClawConfig['session']>;
  getSkillsList(): { id: string; enabled: boolean }[];
  getUserPlugins(): Pick<CoworkUserPlugin, 'pluginId' | 'enabled' | 'config'>[];
}

import type { Fetch } from '@main/ground/fetchSecurely';
import type { NodeRuntime } from '@main/ground/nodeRuntime';
import type { CoworkUserPlugin } from '@shared/cowork/records';
import type { LocalizedText } from '@shared/localizedText';
import type { PluginConfig } from '@shared/plugins/records';
import type { HiddenPluginPlaces } from './hiddenPlugins';

/** Where the user's plug-ins are recorded. Their files lie elsewhere. */
export interface UserPluginStore {
  listUserPlugins(): CoworkUserPlugin[];
  getUserPlugin(pluginId: string): CoworkUserPlugin | undefined;
  /** An existing plug-in keeps its settings. */
  addUserPlugin(plugin: Omit<CoworkUserPlugin, 'config'>): void;
  removeUserPlugin(pluginId: string): void;
  setUserPluginEnabled(pluginId: string, enabled: boolean): void;
  getUserPluginConfig(pluginId: string): PluginConfig | undefined;
  setUserPluginConfig(pluginId: string, config: PluginConfig): void;
}

export interface PluginPlaces extends HiddenPluginPlaces {
  userData: string;
  /** The agent runtime's state. Plug-ins that it has installed itself are in `extensions`. */
  stateDir: string;
  extensions: HiddenPluginPlaces['extensions'] & {
    /** The user's plug-ins. Null if the directory cannot be created. */
    findThirdPartyExtensionsDir(): string | null;
  };
}

export interface PluginDeps {
  store: UserPluginStore;
  places: PluginPlaces;
  /** Returns the directory of the installed agent runtime. */
  findRuntimeRoot(): string | null;
  node: NodeRuntime;
  /** Returns the variables for npm and git. */
  getToolEnv(): Promise<Record<string, string>>;
  fetch: Fetch;
  clawHubUrl(): string;
  /** Returns why the running agent runtime gets no tools of a plug-in. */
  getProblem(pluginId: string): LocalizedText | undefined;
}

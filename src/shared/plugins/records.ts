import type { CoworkUserPlugin } from '../cowork/records';
import type { LocalizedText } from '../localizedText';

export type PluginConfig = Record<string, unknown>;
export type PluginSource = CoworkUserPlugin['source'];

export interface PluginInstallParams {
  source: Exclude<PluginSource, 'openclaw'>;
  /** A package name, the address of a repository or a path. */
  spec: string;
  /** Another registry for packages. */
  registry?: string;
  /** A version of a package, or a branch or tag of a repository. */
  version?: string;
}

export type PluginInstallResult = { ok: true; pluginId: string; version?: string } | { ok: false; error: string };

export interface PluginListItem {
  pluginId: string;
  version?: string;
  description?: string;
  source: PluginSource;
  enabled: boolean;
  canUninstall: boolean;
  hasConfig: boolean;
  /** Why the agent gets no tools of it, as the running agent runtime says. */
  problem?: LocalizedText;
}

export interface PluginUpdateInfo {
  pluginId: string;
  currentVersion: string | null;
  latestVersion: string | null;
  hasUpdate: boolean;
  error?: string;
}

/** How a field of a settings form looks. Further members are possible. */
export interface ConfigUiHint {
  label?: string;
  order?: number;
  sensitive?: boolean;
  placeholder?: string;
}

/** Describes the form for a plug-in's settings. The hints belong to dotted paths. */
export interface PluginConfigSchema {
  configSchema: PluginConfig;
  uiHints: Record<string, ConfigUiHint>;
}

export interface PluginPendingChanges {
  toggles?: { pluginId: string; enabled: boolean }[];
  configs?: { pluginId: string; config: PluginConfig }[];
}

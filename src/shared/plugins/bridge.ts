import { event, request } from '../bridge/define';
import type { IpcResult } from '../bridge/result';
import type {
  PluginConfig,
  PluginConfigSchema,
  PluginInstallParams,
  PluginInstallResult,
  PluginListItem,
  PluginPendingChanges,
  PluginUpdateInfo,
} from './records';

export type PluginDone = { ok: true } | { ok: false; error: string };

export const plugins = {
  list: request<[], IpcResult<{ plugins: PluginListItem[] }>>('plugins:list'),
  /** Takes over what `detect` finds. */
  sync: request<[], { synced: string[]; error?: string }>('plugins:sync'),
  /** Finds plug-ins that came into the runtime without the program. */
  detect: request<[], { plugins: string[]; error?: string }>('plugins:detect'),
  install: request<[params: PluginInstallParams], PluginInstallResult>('plugins:install'),
  uninstall: request<[pluginId: string], PluginDone>('plugins:uninstall'),
  setEnabled: request<[pluginId: string, enabled: boolean], PluginDone>('plugins:set-enabled'),
  /** The schema is null for a plug-in without settings. */
  getConfigSchema: request<[pluginId: string], IpcResult<{ schema: PluginConfigSchema | null; config?: PluginConfig }>>(
    'plugins:get-config-schema',
  ),
  saveConfig: request<[pluginId: string, config: PluginConfig], PluginDone>('plugins:save-config'),
  batchSave: request<[changes: PluginPendingChanges], PluginDone>('plugins:batch-save'),
  checkUpdates: request<[pluginIds?: string[]], IpcResult<{ updates: PluginUpdateInfo[] }>>('plugins:check-updates'),
  update: request<[pluginId: string], PluginInstallResult>('plugins:update'),
  /** Progress of an installation, for the window that asked for it. */
  onInstallLog: event<string>('plugins:install-log'),
};

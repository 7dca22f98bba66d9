import { event, request } from '../bridge/define';
import type { IpcResult } from '../bridge/result';

type Done = { ok: boolean; error?: string; [field: string]: unknown };
type Config = Record<string, unknown>;

export const plugins = {
  list: request<[], IpcResult<{ plugins: unknown[] }>>('plugins:list'),
  sync: request<[], { synced: string[]; error?: string }>('plugins:sync'),
  detect: request<[], { plugins: string[]; error?: string }>('plugins:detect'),
  install: request<[params: Record<string, unknown>], Done>('plugins:install'),
  uninstall: request<[pluginId: string], Done>('plugins:uninstall'),
  setEnabled: request<[pluginId: string, enabled: boolean], Done>('plugins:set-enabled'),
  getConfigSchema: request<[pluginId: string], IpcResult<{ schema: unknown; config?: Config }>>(
    'plugins:get-config-schema',
  ),
  saveConfig: request<[pluginId: string, config: Config], Done>('plugins:save-config'),
  batchSave: request<
    [
      changes: {
        toggles?: { pluginId: string; enabled: boolean }[];
        configs?: { pluginId: string; config: Config }[];
      },
    ],
    Done
  >('plugins:batch-save'),
  checkUpdates: request<[pluginIds?: string[]], IpcResult<{ updates: unknown[] }>>('plugins:check-updates'),
  update: request<[pluginId: string], Done>('plugins:update'),
  onInstallLog: event<string>('plugins:install-log'),
};

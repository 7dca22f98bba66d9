import { request } from '../bridge/define';
import type { IpcResult } from '../bridge/result';
import type { InstalledKits, KitInstallRequest } from './records';

export const kits = {
  /** The store's answer as JSON text. With a warning it only contains the built-in kits. */
  fetchStore: request<[], IpcResult<{ data: string; warning?: string }>>('kits:fetchStore'),
  listInstalled: request<[], IpcResult<{ installed: InstalledKits }>>('kits:listInstalled', { web: true }),
  install: request<[kit: KitInstallRequest], IpcResult<{ skillIds: string[] }>>('kits:install'),
  uninstall: request<[kitId: string], IpcResult>('kits:uninstall'),
};

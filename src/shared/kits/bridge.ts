import { request } from '../bridge/define';
import type { IpcResult } from '../bridge/result';

type Answer = IpcResult<Record<string, unknown>>;

export const kits = {
  fetchStore: request<[], Answer>('kits:fetchStore'),
  listInstalled: request<[], IpcResult<{ installed: Record<string, unknown> }>>('kits:listInstalled', { web: true }),
  install: request<[kit: { kitId: string; bundleUrl: string; version: string; [field: string]: unknown }], Answer>(
    'kits:install',
  ),
  uninstall: request<[kitId: string], Answer>('kits:uninstall'),
};

import { event, request } from '../bridge/define';
import type { IpcResult } from '../bridge/result';

const McpIpcChannel = {
  List: 'mcp:list',
  Create: 'mcp:create',
  Update: 'mcp:update',
  Delete: 'mcp:delete',
  DeleteByRegistryId: 'mcp:deleteByRegistryId',
  SetEnabled: 'mcp:setEnabled',
  SetEnabledByRegistryId: 'mcp:setEnabledByRegistryId',
  RetryLaunchResolution: 'mcp:retryLaunchResolution',
  FetchMarketplace: 'mcp:fetchMarketplace',
  ConnectQichacha: 'mcp:qichachaConnect',
  Changed: 'mcp:changed',
} as const;

type Answer = IpcResult<Record<string, unknown>>;
type ServerData = Record<string, unknown>;

export const mcp = {
  list: request<[], Answer>(McpIpcChannel.List),
  create: request<[server: ServerData], Answer>(McpIpcChannel.Create),
  update: request<[id: string, server: ServerData], Answer>(McpIpcChannel.Update),
  delete: request<[id: string], Answer>(McpIpcChannel.Delete),
  deleteByRegistryId: request<[registryId: string], Answer>(McpIpcChannel.DeleteByRegistryId),
  setEnabled: request<[options: { id: string; enabled: boolean }], Answer>(McpIpcChannel.SetEnabled),
  setEnabledByRegistryId: request<[options: { registryId: string; enabled: boolean }], Answer>(
    McpIpcChannel.SetEnabledByRegistryId,
  ),
  retryLaunchResolution: request<[id: string], Answer>(McpIpcChannel.RetryLaunchResolution),
  fetchMarketplace: request<[], Answer>(McpIpcChannel.FetchMarketplace),
  connectQichacha: request<[], Answer>(McpIpcChannel.ConnectQichacha),
  onChanged: event(McpIpcChannel.Changed),
};

import { event, request } from '../bridge/define';
import type { IpcResult } from '../bridge/result';
import type { McpServerInput, McpServerRecord } from './records';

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

/** Every change answers with the whole list, oldest first. */
export type McpServersAnswer = IpcResult<{ servers: McpServerRecord[] }>;

export const mcp = {
  list: request<[], McpServersAnswer>(McpIpcChannel.List),
  create: request<[server: McpServerInput], McpServersAnswer>(McpIpcChannel.Create),
  update: request<[id: string, server: Partial<McpServerInput>], McpServersAnswer>(McpIpcChannel.Update),
  delete: request<[id: string], McpServersAnswer>(McpIpcChannel.Delete),
  deleteByRegistryId: request<[registryId: string], McpServersAnswer>(McpIpcChannel.DeleteByRegistryId),
  setEnabled: request<[options: { id: string; enabled: boolean }], McpServersAnswer>(McpIpcChannel.SetEnabled),
  setEnabledByRegistryId: request<[options: { registryId: string; enabled: boolean }], McpServersAnswer>(
    McpIpcChannel.SetEnabledByRegistryId,
  ),
  /** Answered when the preparation has ended, in whatever way. The outcome is in the list. */
  retryLaunchResolution: request<[id: string], McpServersAnswer>(McpIpcChannel.RetryLaunchResolution),
  /** The data comes from outside and is not checked. */
  fetchMarketplace: request<[], IpcResult<{ data: unknown }>>(McpIpcChannel.FetchMarketplace),
  connectQichacha: request<[], McpServersAnswer>(McpIpcChannel.ConnectQichacha),
  /** A server's state has changed, not the list. */
  onChanged: event(McpIpcChannel.Changed),
};

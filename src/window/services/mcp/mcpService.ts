/*
 * Passes requests about servers to the main process and keeps the list from its latest successful
 * answer. The methods that load or change servers go through one private wrapper, which replaces
 * the list and turns exceptions into failure answers. Fetching the online catalogue and listening
 * for changes bypass that wrapper and leave the list alone. The module exports a single instance,
 * so its importers share one list.
 */
import type { IpcFailure } from '@shared/bridge/result';
import { errorText } from '@shared/errorText';
import { isRecord } from '@shared/json';
import type { McpServersAnswer } from '@shared/mcp/bridge';
import type { McpServerInput, McpServerRecord } from '@shared/mcp/records';
import { reportAnalytics } from '../analytics';
import { getServerIdentityParams } from './analytics';
import { convertMarketplaceToRegistry } from './marketplace';
import type { McpRegistryEntry } from './registry';

/**
 * Looked up at each call, so importing the module does not yet need the bridge to exist.
 */
const bridge = () => window.desktopBridge.mcp;

/** The window's requests about MCP servers, and the list as the main process answered it last. */
class McpService {
  private servers: McpServerRecord[] = [];

  getServers(): McpServerRecord[] {
    // This is the kept array itself, not a copy; a caller that changes it changes what others
    // read.
    return this.servers;
  }

  /** Returns an empty list if it cannot be loaded. */
  async loadServers(): Promise<McpServerRecord[]> {
    const answer = await this.keep('Failed to load MCP servers', () => bridge().list());
    // Only loading empties the list on failure. A failed change leaves the previous list in place.
    if (!answer.success) this.servers = [];
    return this.servers;
  }

  createServer(input: McpServerInput) {
    return this.keep('Failed to create MCP server', () => bridge().create(input));
  }

  updateServer(id: string, input: Partial<McpServerInput>) {
    return this.keep('Failed to update MCP server', () => bridge().update(id, input));
  }

  deleteServer(id: string) {
    return this.keep('Failed to delete MCP server', () => bridge().delete(id));
  }

  deleteByRegistryId(registryId: string) {
    return this.keep('Failed to delete MCP registry servers', () => bridge().deleteByRegistryId(registryId));
  }

  retryLaunchResolution(id: string) {
    return this.keep('Failed to retry MCP launch resolution', () => bridge().retryLaunchResolution(id));
  }

  connectQichacha() {
    return this.keep('Failed to connect Qichacha MCP', () => bridge().connectQichacha());
  }

  async setServerEnabled(id: string, enabled: boolean) {
    // Must be read before the request, because a successful answer replaces the list and with it
    // the old enabled state.
    const before = this.servers.find(server => server.id === id);
    const answer = await this.keep('Failed to update MCP server', () => bridge().setEnabled({ id, enabled }));
    // The fresh record is preferred; the earlier one serves if the answer no longer lists this id.
    const server = this.servers.find(server => server.id === id) ?? before;
    // Reports only a real switch from off to on. Enabling a server that was already on reports
    // nothing, and one missing from the earlier list counts as off.
    if (answer.success && enabled && !before?.enabled && server) {
      reportAnalytics({ action: 'vudizizad_mcp_enabled', ...getServerIdentityParams(server) });
    }
    return answer;
  }

  setRegistryEnabled(registryId: string, enabled: boolean) {
    return this.keep('Failed to update MCP registry servers', () =>
      bridge().setEnabledByRegistryId({ registryId, enabled }),
    );
  }

  /** Says that the list should be loaded again. Returns what ends this. */
  onChanged(callback: () => void): () => void {
    // The kept list is not renewed here; the callback has to call loadServers for that.
    return bridge().onChanged(callback);
  }

  /** Returns undefined if the online catalogue is out of reach. */
  async fetchMarketplace(): Promise<McpRegistryEntry[] | undefined> {
    try {
      const answer = await bridge().fetchMarketplace();
      // An empty servers array passes this check and gives an empty list, which callers can tell
      // from undefined.
      if (!answer.success || !isRecord(answer.data) || !Array.isArray(answer.data.servers)) return undefined;
      return convertMarketplaceToRegistry(answer.data.servers);
    } catch (error) {
      console.error('Failed to fetch MCP marketplace:', error);
      return undefined;
    }
  }

  /** Never throws: a failed call becomes an answer like a refused one. */
  private async keep(failure: string, ask: () => Promise<McpServersAnswer>): Promise<McpServersAnswer> {
    // The request starts inside the try, so an error thrown before any promise exists, such as a
    // missing bridge, is caught as well.
    try {
      const answer = await ask();
      if (answer.success) this.servers = answer.servers;
      return answer;
    } catch (error) {
      console.error(`${failure}:`, error);
      return { success: false, error: errorText(error, failure) } satisfies IpcFailure;
    }
  }
}

export const mcpService = new McpService();

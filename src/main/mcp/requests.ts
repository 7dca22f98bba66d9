/*
 * Answers the window's requests about MCP servers by changing the store and returning the whole
 * list anew. A change typically passes through three steps: the store is written, the launch of an
 * enabled server is prepared, and `changed` starts a sync of the agent runtime. The reply does not
 * wait for that sync. Requests by registry id do the same for all servers that share the id, with
 * one sync at the end.
 */
import { getServerApiBaseUrl } from '@main/accounts';
import type { MainBridge } from '@main/bridge';
import { windowOf } from '@main/ground/windowOf';
import { mcp as members } from '@shared/mcp/bridge';
import type { McpServerInput } from '@shared/mcp/records';
import { normalizeMcpServerUrlInput } from '@shared/mcp/serverUrl';
import { QICHACHA_URL } from '@shared/serviceAddresses';
import type { Shell } from '@shell/types';
import { companyServers, QICHACHA_REGISTRY_ID } from './login/companyServers';
import { startQichachaMcpApiKeyLogin } from './login/qichachaLogin';
import { fetchMcpMarketplace } from './servers/marketplace';
import type { McpServers } from './servers/mcpServers';

export interface McpRequestDeps {
  bridge: MainBridge;
  shell: Shell;
  servers: McpServers;
  /** Never throws; the result contains errors. */
  syncOpenClawConfig(options: { reason: string; expectedImpact: 'restart' }): Promise<unknown>;
}

/** What the window asks about MCP servers. Changes reach the agent runtime in the background. */
export function registerMcpHandlers({ bridge, shell, servers, syncOpenClawConfig }: McpRequestDeps): void {
  const { store, launches } = servers;
  const { handle, handleFrom } = bridge;

  const list = () => ({ servers: servers.list() });
  // The sync is not awaited, so the window has its list before the runtime has taken over the
  // change.
  const changed = (reason: string) => {
    void syncOpenClawConfig({ reason, expectedImpact: 'restart' });
    return list();
  };
  // A blank id is refused instead of being searched for. The filter returns an array of its own,
  // so callers can delete or change servers while they walk through it.
  const serversOf = (registryId: string) => {
    const wanted = registryId.trim();
    if (!wanted) throw new Error('MCP registry id is required');
    return store.listServers().filter(server => server.registryId === wanted);
  };
  // Both ways of switching servers go through here. Switching off prepares nothing, but it also
  // drops the last known problem.
  const enable = (id: string, enabled: boolean, reason: string) => {
    servers.forgetProblem(id);
    store.setEnabled(id, enabled);
    if (enabled) launches.ensureResolved(id, reason);
  };

  handle(members.list, 'Failed to list MCP servers', () => {
    // Left to run in the background, as the runtime may take over a minute to answer. The list
    // shows the problems known so far; if the check finds others, `publishChange` tells of it.
    void servers.checkFailedServers();
    return list();
  });
  handle(members.create, 'Failed to create MCP server', input => {
    // The address is checked first, so a bad one throws before anything is stored.
    const { id } = store.createServer(withValidUrl(input));
    launches.ensureResolved(id, 'mcp-server-created');
    return changed('mcp-server-created');
  });
  handle(members.update, 'Failed to update MCP server', (id, input) => {
    const server = store.updateServer(id, withValidUrl(input));
    servers.forgetProblem(id);
    // A server that is switched off is not prepared now; `enable` does that later.
    if (server?.enabled) launches.ensureResolved(id, 'mcp-server-updated');
    return changed('mcp-server-updated');
  });
  handle(members.delete, 'Failed to delete MCP server', id => {
    store.deleteServer(id);
    return changed('mcp-server-deleted');
  });
  handle(members.deleteByRegistryId, 'Failed to delete MCP registry servers', registryId => {
    for (const { id } of serversOf(registryId)) store.deleteServer(id);
    return changed('mcp-registry-deleted');
  });
  handle(members.setEnabled, 'Failed to update MCP server', ({ id, enabled }) => {
    enable(id, enabled, 'mcp-server-enabled');
    return changed('mcp-server-toggled');
  });
  handle(members.setEnabledByRegistryId, 'Failed to update MCP registry servers', ({ registryId, enabled }) => {
    for (const { id } of serversOf(registryId)) enable(id, enabled, 'mcp-registry-enabled');
    return changed('mcp-registry-toggled');
  });
  handle(members.retryLaunchResolution, 'Failed to retry MCP launch resolution', async id => {
    // Awaited, unlike the preparations above, so that the returned list shows how the attempt
    // ended.
    await launches.retry(id);
    return changed('mcp-launch-manual-retry');
  });
  handle(members.fetchMarketplace, 'Failed to fetch marketplace', async () => ({
    data: await fetchMcpMarketplace(getServerApiBaseUrl(), shell.net.fetch),
  }));

  handleFrom(members.connectQichacha, 'Failed to connect Qichacha MCP', async page => {
    // `||` rather than `??`, so that a variable that is blank or holds nothing but slashes also
    // falls back to the default. Slashes at the end are cut off.
    const issuer = process.env.CRUBELAI_QICHACHA_URL?.trim().replace(/\/+$/, '') || QICHACHA_URL;
    const login = { windows: shell.windows, fetch: shell.net.fetch, issuer };
    // Nothing is stored until the login has returned a key; if it fails, the servers stay as they
    // were.
    const apiKey = await startQichachaMcpApiKeyLogin(login, windowOf(shell, page));
    // Read after the login, which may take a while, so that servers added or deleted meanwhile are
    // seen. Matching by name within the registry id lets a second login renew the servers under
    // their old ids instead of adding them twice.
    const stored = serversOf(QICHACHA_REGISTRY_ID);
    for (const input of companyServers(issuer, apiKey)) {
      const existing = stored.find(({ name }) => name === input.name);
      if (existing) store.updateServer(existing.id, input);
      else store.createServer(input);
    }
    return changed('qichacha-mcp-connected');
  });
}

/**
 * Checks the address only where the input names a remote transport and has a `url`; other input
 * comes back untouched. The result carries the normalized address in a copy, so the caller's
 * object keeps what was typed.
 */
function withValidUrl<Input extends Partial<McpServerInput>>(input: Input): Input {
  if (input.transportType === 'stdio' || !input.transportType || input.url === undefined) return input;
  const address = normalizeMcpServerUrlInput(input.url);
  if (!address.ok) throw new Error('MCP server URL must be an absolute HTTP or HTTPS URL.');
  return { ...input, url: address.url };
}

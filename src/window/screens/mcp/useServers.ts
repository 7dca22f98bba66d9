import { type McpRegistryEntry, mcpRegistry, mcpService, mergeMarketplaceRegistry } from '@window/services/mcp';
import { mcpSlice } from '@window/state/mcpSlice';
import { store, useAppSelector } from '@window/state/store';
import { useEffect, useState } from 'react';

export const showServers = () => store.dispatch(mcpSlice.actions.setMcpServers(mcpService.getServers()));

/** All servers. Their states follow what happens to them in the background. */
export function useServers() {
  useEffect(() => {
    const load = () => void mcpService.loadServers().then(showServers);
    load();
    return mcpService.onChanged(load);
  }, []);
  return useAppSelector(({ mcp }) => mcp.servers);
}

/** What can be added: the online catalogue, or the program's own while that is out of reach. */
export function useCatalogue() {
  const [online, setOnline] = useState<McpRegistryEntry[] | 'loading' | 'unavailable'>('loading');
  useEffect(() => {
    void mcpService.fetchMarketplace().then(found => setOnline(found?.length ? found : 'unavailable'));
  }, []);
  const registry = typeof online === 'string' ? mcpRegistry : mergeMarketplaceRegistry(online, mcpRegistry);
  return { registry, isUnavailable: online === 'unavailable' };
}

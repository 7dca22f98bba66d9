/*
 * Arranges the installed servers for display by joining them to the catalogue through registryId.
 * Each server is mapped to a single item, a group or nothing, so the order of the input is kept.
 * Neither input is changed.
 */
import type { McpServerRecord } from '@shared/mcp/records';
import { isRegistryBundleEntry, type McpRegistryEntry } from './registry';

export interface McpRegistryGroup {
  kind: 'registryGroup';
  id: string;
  registryId: string;
  servers: McpServerRecord[];
  registryEntry?: McpRegistryEntry;
}

export type InstalledMcpItem = { kind: 'server'; id: string; server: McpServerRecord } | McpRegistryGroup;

/** Servers that were added together become one item, where the first of them stands. */
export function buildInstalledMcpItems(
  servers: readonly McpServerRecord[],
  registry: readonly McpRegistryEntry[],
): InstalledMcpItem[] {
  return servers.flatMap((server): InstalledMcpItem[] => {
    const { id, registryId } = server;
    const together = registryId ? servers.filter(other => other.registryId === registryId) : [];
    const registryEntry = registry.find(entry => entry.id === registryId);
    // A lone server stays single unless its entry is a bundle, which forms a group even with one
    // member.
    if (!registryId || (together.length < 2 && !isRegistryBundleEntry(registryEntry))) {
      return [{ kind: 'server', id, server }];
    }
    // Later members yield nothing, since the first one already carries the whole group.
    if (together[0] !== server) return [];
    return [{ kind: 'registryGroup', id: registryId, registryId, servers: together, registryEntry }];
  });
}

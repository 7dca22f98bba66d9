/*
 * Builds the catalogue shown to the user from two sources. Untyped remote data is first narrowed
 * to entries with known fields, then the local entries that need a sign-in are worked into that
 * list. Both steps return new arrays and leave their input as it was.
 */
import { isRecord } from '@shared/json';
import type { McpRegistryEntry } from './registry';

const text = (value: unknown) => (typeof value === 'string' ? value : '');
const texts = (value: unknown) =>
  Array.isArray(value) ? value.filter((item): item is string => typeof item === 'string') : [];

/** Reads the servers of the online catalogue. Those that could not be added are left out. */
export function convertMarketplaceToRegistry(servers: unknown[]): McpRegistryEntry[] {
  return servers.flatMap(server => {
    if (!isRecord(server)) return [];
    const { transportType } = server;
    const isKnown = transportType === 'stdio' || transportType === 'sse' || transportType === 'http';
    // These three fields are required; other wrong or absent ones become '' or [].
    if (!isKnown || !text(server.id) || !text(server.name)) return [];
    return {
      id: text(server.id),
      name: text(server.name),
      description_zh: text(server.description_zh),
      description_en: text(server.description_en),
      category: text(server.category),
      transportType,
      command: text(server.command),
      defaultArgs: texts(server.defaultArgs),
      requiredEnvKeys: texts(server.requiredEnvKeys),
      optionalEnvKeys: texts(server.optionalEnvKeys),
      kind: text(server.kind) || undefined,
    };
  });
}

/** Adds what only this program can install, at its place. The rest of its own catalogue is left out. */
export function mergeMarketplaceRegistry(
  remote: readonly McpRegistryEntry[],
  local: readonly McpRegistryEntry[],
): McpRegistryEntry[] {
  const managed = local.filter(({ oauthProvider }) => oauthProvider);
  // A local entry replaces a remote one with the same id, so ids do not appear twice.
  const merged = remote.filter(({ id }) => !managed.some(entry => entry.id === id));
  // Entries go in one after another, so a later position also counts those inserted before it.
  for (const entry of managed)
    merged.splice(getMarketplaceInsertionIndex(entry.marketplacePosition, merged.length), 0, entry);
  return merged;
}

function getMarketplaceInsertionIndex(position: number | undefined, length: number): number {
  if (position === undefined || !Number.isFinite(position)) return length;
  // Positions start at 1 and indexes at 0: 2.7 is cut to 2 and gives index 1, 0 is raised to index
  // 0, and 99 lands at the end.
  return Math.min(Math.max(Math.trunc(position) - 1, 0), length);
}

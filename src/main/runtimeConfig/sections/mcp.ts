/*
 * Translates the resolved MCP servers into the runtime's entries, keyed by a name fit for the
 * configuration. Servers started by a command and servers reached by an address take separate
 * paths, and both pass the user's text through the shared secrets object, which collects the
 * variables needed to fill the entries later.
 */
import { normalizeMcpServerUrlInput } from '@shared/mcp/serverUrl';
import type { McpServerConfig } from '@shared/runtime';
import { type ResolvedMcpServer, safeServerKey } from '../../mcp';
import type { UserSecrets } from '../userSecrets';

export function buildOpenClawMcpServers(
  servers: ResolvedMcpServer[],
  secrets: UserSecrets,
): Record<string, McpServerConfig> {
  const written: Record<string, McpServerConfig> = {};
  for (const server of servers) {
    const entry = server.transportType === 'stdio' ? commandEntry(server, secrets) : addressEntry(server, secrets);
    // An entry is missing only for an unusable URL. If two names yield the same key, the later
    // server replaces the earlier.
    if (entry) written[safeServerKey(server.name)] = entry;
    else console.warn(`[OpenClawConfigSync] skipped MCP server "${server.name}" because its URL is invalid`);
  }
  return written;
}

type CommandServer = Extract<ResolvedMcpServer, { transportType: 'stdio' }>;
type AddressServer = Exclude<ResolvedMcpServer, CommandServer>;

/**
 * Lets empty lists and records be left out of the entry, like missing ones.
 */
const isFilled = (value: object | undefined): value is object => value !== undefined && Object.keys(value).length > 0;

function commandEntry({ name, command, args, env }: CommandServer, secrets: UserSecrets): McpServerConfig {
  return {
    ...(command && { command: secrets.keepAsTyped(command, 'mcp', name, 'command') }),
    ...(isFilled(args) && { args: secrets.keepAsTyped(args, 'mcp', name, 'args') }),
    ...(isFilled(env) && { env: secrets.conceal(env, 'mcp', name, 'env') }),
  };
}

function addressEntry({ name, transportType, url, headers }: AddressServer, secrets: UserSecrets) {
  const address = normalizeMcpServerUrlInput(url);
  if (!address.ok) return undefined;
  // Names that differ only in case fall together here, and the last value wins.
  const lowerCased = Object.entries(headers ?? {}).map(([header, value]) => [header.toLowerCase(), value]);
  const entry: McpServerConfig = {
    url: secrets.keepAsTyped(address.url, 'mcp', name, 'url'),
    ...(lowerCased.length && { headers: secrets.conceal(Object.fromEntries(lowerCased), 'mcp', name, 'headers') }),
    ...(transportType === 'http' && { transport: 'streamable-http' as const }),
  };
  return entry;
}

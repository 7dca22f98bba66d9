import { createHash } from 'node:crypto';
import { normalizeMcpServerUrlInput } from '@shared/mcp/serverUrl';
import type { McpServerConfig } from '@shared/runtime';
import type { ResolvedMcpServer } from '../../mcp';
import type { UserSecrets } from '../userSecrets';

const KEY_MAX_CHARS = 32;

/** Converts a name into a key for tool names. Different names result in different keys. */
export function safeServerKey(name: string): string {
  const key = name.replace(/[^A-Za-z0-9_-]/g, '_').slice(0, KEY_MAX_CHARS);
  return key === name ? key : `${key}_${createHash('sha256').update(name).digest('hex').slice(0, 6)}`;
}

export function buildOpenClawMcpServers(
  servers: ResolvedMcpServer[],
  secrets: UserSecrets,
): Record<string, McpServerConfig> {
  const written: Record<string, McpServerConfig> = {};
  for (const server of servers) {
    const entry = server.transportType === 'stdio' ? commandEntry(server, secrets) : addressEntry(server, secrets);
    if (entry) written[safeServerKey(server.name)] = entry;
    else console.warn(`[OpenClawConfigSync] skipped MCP server "${server.name}" because its URL is invalid`);
  }
  return written;
}

type CommandServer = Extract<ResolvedMcpServer, { transportType: 'stdio' }>;
type AddressServer = Exclude<ResolvedMcpServer, CommandServer>;

const isFilled = (value: object | undefined): value is object => value !== undefined && Object.keys(value).length > 0;

function commandEntry({ name, command, args, env }: CommandServer, secrets: UserSecrets): McpServerConfig {
  return {
    ...(command && { command }),
    ...(isFilled(args) && { args }),
    ...(isFilled(env) && { env: secrets.conceal(env, 'mcp', name, 'env') }),
  };
}

function addressEntry({ name, transportType, url, headers }: AddressServer, secrets: UserSecrets) {
  const address = normalizeMcpServerUrlInput(url);
  if (!address.ok) return undefined;
  const lowerCased = Object.entries(headers ?? {}).map(([header, value]) => [header.toLowerCase(), value]);
  const entry: McpServerConfig = {
    url: address.url,
    ...(lowerCased.length && { headers: secrets.conceal(Object.fromEntries(lowerCased), 'mcp', name, 'headers') }),
    ...(transportType === 'http' && { transport: 'streamable-http' as const }),
  };
  return entry;
}

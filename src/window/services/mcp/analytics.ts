/*
 * Builds the fields with which actions on MCP servers are reported, and sends them. There is one
 * builder for each thing a user can act on: a registry entry, a saved server and a form. They
 * share entryFields for the registry's part and configFields for the configuration, and their
 * result goes to reportMcpAction.
 */
import type { McpServerInput, McpServerRecord } from '@shared/mcp/records';
import { reportAnalytics } from '../analytics';
import { log } from '../log';
import type { McpRegistryEntry } from './registry';

type Fields = Record<string, string | number | boolean | undefined>;

/**
 * Counts the keys without passing on their names or values. A missing object counts as 0.
 */
const countOf = (keys?: object) => Object.keys(keys ?? {}).length;

/**
 * Without an entry both counts are 0, both marks are false and the category is undefined.
 */
const entryFields = ({ category, requiredEnvKeys = [], optionalEnvKeys = [] }: Partial<McpRegistryEntry> = {}) => ({
  category,
  requiredEnvKeyCount: requiredEnvKeys.length,
  optionalEnvKeyCount: optionalEnvKeys.length,
  hasRequiredEnv: requiredEnvKeys.length > 0,
  hasOptionalEnv: optionalEnvKeys.length > 0,
});

/** Only numbers and marks: values, headers and addresses can be secrets. */
const configFields = ({ transportType, env, headers, args, url }: McpServerInput) => ({
  transportType,
  envKeyCount: countOf(env),
  headerKeyCount: countOf(headers),
  argCount: args?.length ?? 0,
  hasUrl: !!url,
});

export const getRegistryAnalyticsParams = (entry: McpRegistryEntry): Fields => ({
  ...entryFields(entry),
  mcpId: entry.id,
  mcpName: entry.name,
  mcpSource: 'marketplace',
  registryId: entry.id,
  transportType: entry.transportType,
  isBuiltIn: true,
  argCount: entry.defaultArgs.length,
});

/**
 * The part of getServerAnalyticsParams that says which server it is, without its configuration or
 * state.
 */
export function getServerIdentityParams(server: McpServerRecord): Fields {
  const { id, name, registryId, transportType, isBuiltIn } = server;
  // The built-in mark comes first, so a built-in server with a registryId is still 'built_in'.
  // Without the mark, a registryId makes it 'marketplace', and an empty or missing one 'custom'.
  const mcpSource = isBuiltIn ? 'built_in' : registryId ? 'marketplace' : 'custom';
  return { mcpId: id, mcpName: name, mcpSource, registryId, transportType, isBuiltIn };
}

export function getServerAnalyticsParams(server: McpServerRecord, entry?: McpRegistryEntry): Fields {
  // A server may have no launch resolution. Its fields are then undefined and hasLaunchError is
  // false.
  const { launchResolution: launch } = server;
  return {
    ...entryFields(entry),
    ...configFields(server),
    ...getServerIdentityParams(server),
    enabled: server.enabled,
    launchStatus: launch?.status,
    resolverKind: launch?.resolverKind,
    packageName: launch?.packageName,
    requestedVersion: launch?.requestedVersion,
    resolvedVersion: launch?.resolvedVersion,
    hasLaunchError: !!launch?.error,
  };
}

export function getFormAnalyticsParams(input: McpServerInput, entry?: McpRegistryEntry): Fields {
  // A form that was opened with a registry entry counts as built in, whatever the input says.
  const isBuiltIn = input.isBuiltIn === true || entry !== undefined;
  return {
    ...entryFields(entry),
    ...configFields(input),
    mcpName: input.name,
    mcpSource: isBuiltIn ? 'marketplace' : 'custom',
    registryId: input.registryId || entry?.id,
    isBuiltIn,
  };
}

/**
 * The fields are spread last, so they must not contain action or actionType, which they would
 * replace.
 */
export function reportMcpAction(actionType: string, fields: Fields): void {
  log('debug', 'MCP', `reporting analytics action ${actionType}`);
  reportAnalytics({ action: 'vudizizad_mcp_action', actionType, ...fields });
}

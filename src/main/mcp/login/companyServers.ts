import type { McpServerInput } from '@shared/mcp/records';

export const QICHACHA_REGISTRY_ID = 'qichacha';

const SERVERS = [
  { name: 'qcc-company', data: 'company', path: 'company' },
  { name: 'qcc-risk', data: 'risk', path: 'risk' },
  { name: 'qcc-ipr', data: 'intellectual property', path: 'ipr' },
  { name: 'qcc-operation', data: 'operation', path: 'operation' },
  { name: 'qcc-executive', data: 'executive', path: 'executive' },
  { name: 'qcc-history', data: 'historical archive', path: 'history' },
];

/** The servers of the company-data service, which all take the same key. */
export const companyServers = (issuer: string, apiKey: string): McpServerInput[] =>
  SERVERS.map(({ name, data, path }) => ({
    name,
    description: `Qichacha ${data} data MCP server`,
    transportType: 'http',
    url: `${issuer}/mcp/${path}/stream`,
    headers: { Authorization: `Bearer ${apiKey}` },
    isBuiltIn: true,
    registryId: QICHACHA_REGISTRY_ID,
  }));

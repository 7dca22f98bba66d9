import type { ValueOf } from '@shared/valueOf';

export const McpLaunchResolverKind = { Npx: 'npx', Uvx: 'uvx', Python: 'python', Raw: 'raw' } as const;
export type McpLaunchResolverKind = ValueOf<typeof McpLaunchResolverKind>;

export const McpLaunchResolutionStatus = {
  /** Nothing usable yet for what the server starts from now. */
  Pending: 'pending',
  Installing: 'installing',
  Ready: 'ready',
  Failed: 'failed',
  /** Such a server is started as it stands. */
  Unsupported: 'unsupported',
} as const;
export type McpLaunchResolutionStatus = ValueOf<typeof McpLaunchResolutionStatus>;

export type McpTransportType = 'stdio' | 'sse' | 'http';

/** How a server's package was prepared, so that starting it needs no download. */
export interface McpLaunchResolution {
  serverId: string;
  resolverKind: McpLaunchResolverKind;
  sourceFingerprint: string;
  status: McpLaunchResolutionStatus;
  packageName?: string;
  requestedVersion?: string;
  resolvedVersion?: string;
  installDir?: string;
  command?: string;
  args?: string[];
  env?: Record<string, string>;
  error?: string;
  installedAt?: number;
  resolvedAt?: number;
  lastProbeAt?: number;
  lastProbeStatus?: string;
  updatedAt?: number;
}

/** `command`, `args` and `env` start a local server; `url` and `headers` reach a remote one. */
export interface McpServerConfig {
  command?: string;
  args?: string[];
  env?: Record<string, string>;
  url?: string;
  headers?: Record<string, string>;
  isBuiltIn?: boolean;
  githubUrl?: string;
  registryId?: string;
}

export interface McpServerInput extends McpServerConfig {
  name: string;
  description: string;
  transportType: McpTransportType;
}

export interface McpServerRecord extends McpServerInput {
  id: string;
  enabled: boolean;
  isBuiltIn: boolean;
  launchResolution?: McpLaunchResolution;
  createdAt: number;
  updatedAt: number;
}

import type { LocalizedText } from '../localizedText';
import type { ValueOf } from '../valueOf';

export const McpLaunchResolverKind = { Npx: 'npx', Uvx: 'uvx', Python: 'python', Raw: 'raw' } as const;
export type McpLaunchResolverKind = ValueOf<typeof McpLaunchResolverKind>;

export const McpLaunchResolutionStatus = {
  /** The package has not been prepared yet. */
  Pending: 'pending',
  Installing: 'installing',
  Ready: 'ready',
  Failed: 'failed',
  /** Servers of this kind are started without preparation. */
  Unsupported: 'unsupported',
} as const;
export type McpLaunchResolutionStatus = ValueOf<typeof McpLaunchResolutionStatus>;

export type McpTransportType = 'stdio' | 'sse' | 'http';

/** The result of preparing a server's package, so that it starts without a download. */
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

/** Local servers have `command`, `args` and `env`, remote ones `url` and `headers`. */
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
  /** Why the agent gets no tools of it, as the running agent runtime says. */
  problem?: LocalizedText;
  createdAt: number;
  updatedAt: number;
}

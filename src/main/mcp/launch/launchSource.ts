import { createHash } from 'node:crypto';
import { type McpLaunchResolution, McpLaunchResolutionStatus, type McpServerRecord } from '@shared/mcp/records';

type LaunchSource = Pick<McpServerRecord, 'transportType' | 'command' | 'args' | 'env' | 'registryId'>;

/** Changes with everything that a preparation depends on. Another one does not count for the server then. */
export function createMcpLaunchSourceFingerprint(
  { transportType, command = '', args = [], env = {}, registryId = '' }: LaunchSource,
  { platform, arch } = process as Pick<NodeJS.Process, 'platform' | 'arch'>,
): string {
  const source = { transportType, command, args, env, registryId, platform, arch };
  return createHash('sha256').update(JSON.stringify(source)).digest('hex');
}

export function isNpxMcpServer({ command = '' }: Pick<McpServerRecord, 'command'>): boolean {
  return /^npx$|(?:^|[\\/])npx\.cmd$/i.test(command.trim());
}

/** Whether it names something that can be started. */
export const isReady = (resolution?: McpLaunchResolution) =>
  resolution?.status === McpLaunchResolutionStatus.Ready && !!resolution.command && !!resolution.args?.length;

/** The program's own `node` command was missing. It is written at every start, so it may be there now. */
export const isRecoverableNodeRuntimeResolutionError = ({ status, error = '' }: McpLaunchResolution) =>
  status === McpLaunchResolutionStatus.Failed && /spawn\s.*cowork[\\/]+bin[\\/]+node\s+ENOENT/is.test(error);

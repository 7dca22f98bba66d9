import type { Main } from '@main/app/types';
import { type McpRequestDeps, registerMcpHandlers } from './requests';
import type { McpServers } from './servers/mcpServers';

interface McpNeighbours {
  engine: Pick<McpRequestDeps, 'syncOpenClawConfig'> & { mcpServers: McpServers };
}

/** The engine creates the servers, because it has to know them before its first start. */
export function startMcp({ bridge, shell }: Main, { engine }: McpNeighbours): void {
  registerMcpHandlers({
    bridge,
    shell,
    servers: engine.mcpServers,
    syncOpenClawConfig: options => engine.syncOpenClawConfig(options),
  });
}

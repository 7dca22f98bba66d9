import { setTimeout as sleep } from 'node:timers/promises';
import { errorText } from '@shared/errorText';
import type { McpServerConfig } from '@shared/runtime';
import { log } from '../log';
import type { ProcessLedger } from '../tools/commands/ProcessLedger';
import { failure } from '../tools/results';
import type { Tool } from '../tools/types';
import type { McpServer } from './McpServer';
import { toolName, toolSchema } from './tools';

/** Runs wait this long for servers after the start. Later ones don't wait, even if a server hangs. */
const WAIT_MS = 5_000;
const MAX_DESCRIPTION_CHARS = 4_000;

export interface McpServers {
  /** Returns the tools of all servers that started in time. The others are available to the next run. */
  tools(): Promise<Tool[]>;
  dispose(): void;
}

/** Starts all servers in parallel, without waiting for them. */
export function startMcpServers(configs: Record<string, McpServerConfig>, ledger: ProcessLedger): McpServers {
  const keys = Object.keys(configs);
  let servers: McpServer[] = [];
  let disposed = false;

  async function start(): Promise<void> {
    const { McpServer } = await import('./McpServer');
    if (disposed) return;
    servers = keys.map(key => new McpServer(key, configs[key]!, ledger));
    await Promise.all(servers.map(connect));
  }
  const ready = keys.length ? Promise.race([start(), sleep(WAIT_MS, undefined, { ref: false })]) : undefined;

  return {
    async tools() {
      for (const server of servers) if (server.wantsAnotherTry) void connect(server);
      await ready;
      return toolsOf(servers);
    },
    dispose() {
      disposed = true;
      for (const server of servers) server.dispose();
    },
  };
}

const connect = (server: McpServer) =>
  server.connect().catch(error => log('mcp', `${server.key} is not available: ${errorText(error)}`));

function toolsOf(servers: McpServer[]): Tool[] {
  const taken = new Set<string>();
  return servers.flatMap(server =>
    server.tools.map(({ name, description = '', inputSchema }) => {
      const ownName = toolName(server.key, name, taken);
      taken.add(ownName);
      return {
        name: ownName,
        description: description.slice(0, MAX_DESCRIPTION_CHARS),
        parameters: toolSchema(inputSchema),
        run: (input, { stopped }) =>
          server.call(name, input, stopped).catch(error => {
            if (stopped.aborted) throw error;
            return failure(`The server ${server.key} failed: ${errorText(error)}`);
          }),
      } satisfies Tool;
    }),
  );
}

import { setTimeout as sleep } from 'node:timers/promises';
import { errorText } from '@shared/errorText';
import type { McpServerConfig, McpServerFailure } from '@shared/runtime';
import { log } from '../log';
import type { ProcessLedger } from '../tools/commands/ProcessLedger';
import { failure } from '../tools/results';
import type { Tool } from '../tools/types';
import type { McpServer } from './McpServer';
import type { OfferedTool } from './offers';
import { NO_ANSWER_YET, NO_TOOLS, type Reason, tooLongDescriptions, tooManyTools } from './reasons';
import { toolName } from './tools';

/** Runs wait this long for servers after the start. Later ones don't wait, even if a server hangs. */
const WAIT_MS = 5_000;
/** Some providers refuse requests with more than 128 tools, and the runtime has its own too. */
const MAX_TOOLS = 100;
/** All their definitions together, because every request contains them. Most models can read two to three times as much. */
const MAX_DEFINITION_CHARS = 300_000;
/** `mcp.status` returns after this time even if a server still has not started. */
const STATUS_WAIT_MS = 60_000;

export interface McpServers {
  /** Returns the tools of all servers that started in time. The others are available to the next run. */
  tools(): Promise<readonly Tool[]>;
  /**
   * Waits until every server has started or failed, also those that failed some time ago and are tried again. Returns
   * those without tools for the agent, and why.
   */
  failures(): Promise<McpServerFailure[]>;
  dispose(): void;
}

/** Starts all servers in parallel, without waiting for them. */
export function startMcpServers(configs: Record<string, McpServerConfig>, ledger: ProcessLedger): McpServers {
  const keys = Object.keys(configs);
  let servers: McpServer[] = [];
  let disposed = false;
  let offered: { lists: (readonly OfferedTool[])[]; tools: readonly Tool[] } = { lists: [], tools: [] };

  async function start(): Promise<void> {
    const { McpServer } = await import('./McpServer');
    if (disposed) return;
    servers = keys.map(key => new McpServer(key, configs[key]!, ledger));
    await Promise.all(servers.map(connect));
  }
  const started = keys.length ? start() : Promise.resolve();
  const ready = keys.length ? Promise.race([started, sleep(WAIT_MS, undefined, { ref: false })]) : undefined;

  return {
    async tools() {
      for (const server of servers) {
        if (server.wantsAnotherTry) void connect(server);
        else server.refresh().catch(error => log('mcp', `${server.key} has not listed its tools: ${errorText(error)}`));
      }
      await ready;
      const lists = servers.map(server => server.tools);
      // Built once per list, because that takes longer than everything else before a request.
      const isSame = lists.length === offered.lists.length && lists.every((list, at) => list === offered.lists[at]);
      if (!isSame) offered = { lists, tools: toolsOf(fitting(servers).fit) };
      return offered.tools;
    },
    async failures() {
      const tried = started.then(() => Promise.all(servers.filter(server => server.wantsAnotherTry).map(connect)));
      await Promise.race([tried, sleep(STATUS_WAIT_MS, undefined, { ref: false })]);
      const { reasons } = fitting(servers);
      return servers.flatMap(server => {
        const reason = reasons.get(server) ?? failureOf(server);
        return reason ? [{ key: server.key, error: reason.en, errorZh: reason.zh }] : [];
      });
    },
    dispose() {
      disposed = true;
      for (const server of servers) server.dispose();
    },
  };
}

const connect = (server: McpServer) =>
  server.connect().catch(error => log('mcp', `${server.key} is not available: ${errorText(error)}`));

/** Chooses the servers whose tools fit into a request, in the order of the configuration, and says why others don't. */
function fitting(servers: McpServer[]): { fit: McpServer[]; reasons: Map<McpServer, Reason> } {
  const reasons = new Map<McpServer, Reason>();
  let total = 0;
  let totalChars = 0;
  const fit = servers.filter(server => {
    const count = server.tools.length;
    const chars = JSON.stringify(server.tools).length;
    if (total + count > MAX_TOOLS) {
      reasons.set(server, tooManyTools(count, MAX_TOOLS, total));
      return false;
    }
    if (totalChars + chars > MAX_DEFINITION_CHARS) {
      reasons.set(server, tooLongDescriptions(chars));
      return false;
    }
    total += count;
    totalChars += chars;
    return true;
  });
  return { fit, reasons };
}

function failureOf({ tools, failure, isUp }: McpServer): Reason | undefined {
  if (tools.length > 0) return undefined;
  if (failure) return failure;
  return isUp ? NO_TOOLS : NO_ANSWER_YET;
}

function toolsOf(servers: McpServer[]): Tool[] {
  const taken = new Set<string>();
  return servers.flatMap(server =>
    server.tools.map(({ name, description, parameters, changes }) => {
      const ownName = toolName(server.key, name, taken);
      taken.add(ownName);
      return {
        name: ownName,
        description,
        parameters,
        ...(changes && { changes }),
        run: (input, context) =>
          server.call(name, input, context).catch(error => {
            if (context.stopped.aborted) throw error;
            return failure(`The server ${server.key} failed: ${errorText(error)}`);
          }),
      } satisfies Tool;
    }),
  );
}

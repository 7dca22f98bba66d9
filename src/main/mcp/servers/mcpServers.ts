import { COMPUTER_USE_SERVER_NAME } from '@shared/computerUse/server';
import { errorText } from '@shared/errorText';
import { isSameJson } from '@shared/json';
import type { LocalizedText } from '@shared/localizedText';
import { McpLaunchResolutionStatus, type McpServerRecord } from '@shared/mcp/records';
import type { AnswerOf, GatewayClientLike } from '@shared/runtime';
import { type LaunchResolverDeps, McpLaunchResolverManager } from '../launch/launchResolverManager';
import type { ResolvedMcpServer } from '../types';
import type { McpStore } from './mcpStore';
import { safeServerKey } from './serverKey';

/** The runtime answers after a minute at the latest. */
const STATUS_TIMEOUT_MS = 70_000;

export interface McpServersDeps extends Pick<LaunchResolverDeps, 'store' | 'node' | 'installRoot' | 'getToolEnv'> {
  /** Passed to local servers: the command that runs JavaScript files, and where npm is. */
  shimEnv: Record<string, string>;
  /** Returns the server that comes with the program, or null where there is none. */
  resolveBuiltIn(): Promise<ResolvedMcpServer | null>;
  publishChange(): void;
  /** Never throws; the result contains errors. */
  syncOpenClawConfig(options: { reason: string; expectedImpact: 'restart' }): Promise<unknown>;
}

/** The user's MCP servers: kept, prepared and handed to the agent runtime, which starts them. */
export class McpServers {
  readonly launches: McpLaunchResolverManager;
  private resolved: ResolvedMcpServer[] = [];
  /** The servers' keys in the runtime, by id. */
  private keys: ReadonlyMap<string, string> = new Map();
  /** Why the runtime has no tools of a server, by key. */
  private readonly failures = new Map<string, LocalizedText>();
  private latestCheck = 0;
  private gateway?: Pick<GatewayClientLike, 'request'>;

  constructor(private readonly deps: McpServersDeps) {
    this.launches = new McpLaunchResolverManager({
      ...deps,
      onChanged: deps.publishChange,
      onResolutionReady: reason => void deps.syncOpenClawConfig({ reason, expectedImpact: 'restart' }),
    });
  }

  get store(): McpStore {
    return this.deps.store;
  }

  /** Returns all servers, with what is wrong with them. */
  list(): McpServerRecord[] {
    return this.store.listServers().map(server => {
      const problem = server.enabled && this.getFailure(this.keys.get(server.id));
      return problem ? { ...server, problem } : server;
    });
  }

  /** Plug-ins have keys too, because the runtime treats them like servers. */
  getFailure(key = ''): LocalizedText | undefined {
    return this.failures.get(key);
  }

  /** A problem of the server as it was says nothing about the changed one. */
  forgetProblem(id: string): void {
    this.failures.delete(this.keys.get(id) ?? '');
  }

  async refreshResolvedServersCache(): Promise<ResolvedMcpServer[]> {
    this.resolved = await this.getResolvedServers();
    return this.resolved;
  }

  getResolvedServersCache(): ResolvedMcpServer[] {
    return this.resolved;
  }

  clearResolvedServersCache(): void {
    this.resolved = [];
  }

  /** Asks a newly connected runtime which servers it could not start. Their reasons then stand in the list. */
  async checkServers(gateway: Pick<GatewayClientLike, 'request'>): Promise<void> {
    const isNew = gateway !== this.gateway;
    this.gateway = gateway;
    const check = ++this.latestCheck;
    try {
      const options = { timeoutMs: STATUS_TIMEOUT_MS };
      const { failed } = (await gateway.request('mcp.status', {}, options)) as AnswerOf<'mcp.status'>;
      // An older runtime's answer must not replace that of its successor.
      if (check !== this.latestCheck) return;
      const before = [...this.failures];
      this.failures.clear();
      for (const { key, error, errorZh } of failed) this.failures.set(key, { en: error, zh: errorZh });
      const isSame = isSameJson(before, [...this.failures]);
      // The window answers a change by asking for the list, which leads here again.
      if (isNew || !isSame) this.deps.publishChange();
    } catch (error) {
      console.warn('[MCP] the state of the servers could not be read:', errorText(error));
    }
  }

  /** Whoever looks at the list wants to know whether the servers that failed work by now. */
  async checkFailedServers(): Promise<void> {
    if (this.gateway && this.failures.size) await this.checkServers(this.gateway);
  }

  /** Returns the enabled servers that can be started now. Others follow as soon as they are prepared. */
  private async getResolvedServers(): Promise<ResolvedMcpServer[]> {
    const startedAt = Date.now();
    const counts = { optimized: 0, raw: 0, skipped: 0, builtIn: 0 };
    const enabled = this.store.getEnabledServers();
    const resolved: ResolvedMcpServer[] = [];
    // The runtime trusts this one with more than the others.
    const keys = new Map([['built-in', COMPUTER_USE_SERVER_NAME]]);
    for (const server of enabled) {
      const name = takeName(server, keys);
      if (server.transportType !== 'stdio') {
        resolved.push({ name, transportType: server.transportType, url: server.url, headers: server.headers });
        continue;
      }
      const ready = this.launches.getReadyResolution(server);
      if (ready) {
        const env = { ...this.deps.shimEnv, ...ready.env, ...server.env };
        resolved.push({ name, transportType: 'stdio', command: ready.command!, args: ready.args!, env });
        counts.optimized++;
      } else if (this.runsAsTyped(server)) {
        const { command, args, env } = await this.deps.node.resolveStdioCommand(server);
        resolved.push({ name, transportType: 'stdio', command, args, env: { ...this.deps.shimEnv, ...env } });
        counts.raw++;
      } else counts.skipped++;
    }
    const builtIn = await this.deps.resolveBuiltIn();
    if (builtIn) resolved.push(builtIn);
    if (builtIn) counts.builtIn++;
    this.keys = keys;
    const numbers = Object.entries(counts).map(([what, count]) => `${what}=${count}`);
    console.log(
      `[MCP] resolved ${resolved.length}/${enabled.length} enabled server(s) for OpenClaw in ${Date.now() - startedAt}ms; ${numbers.join(', ')}`,
    );
    return resolved;
  }

  /** Returns false for a server that waits for its package. Its preparation is then under way. */
  private runsAsTyped(server: McpServerRecord): boolean {
    const { Failed, Unsupported, Pending } = McpLaunchResolutionStatus;
    if (!this.launches.canOptimize(server)) return true;
    const status = this.launches.isCurrent(server) ? server.launchResolution!.status : Pending;
    const shouldStart = status !== Unsupported && this.launches.shouldStartResolution(server, status);
    if (status === Unsupported || (status === Failed && !shouldStart)) {
      if (status === Failed) {
        console.warn(`[MCP] using the raw stdio command of "${server.name}" because its preparation failed`);
      }
      return true;
    }
    console.log(`[MCP] skipping "${server.name}" while its managed launch resolution is ${status}`);
    if (shouldStart) {
      const reason = status === Failed ? 'recoverable-failed' : status;
      this.launches.ensureResolved(server.id, `config-sync:${reason}`);
    }
    return false;
  }
}

/** Two servers may have the same name, but in the runtime they need different ones. */
function takeName({ id, name }: McpServerRecord, keys: Map<string, string>): string {
  const taken = new Set(keys.values());
  let own = name;
  for (let number = 2; taken.has(safeServerKey(own)); number++) own = `${name}-${number}`;
  keys.set(id, safeServerKey(own));
  return own;
}

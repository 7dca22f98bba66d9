import fs from 'node:fs';
import path from 'node:path';
import { exchangeDirectory } from '@main/ground/files';
import type { NodeRuntime } from '@main/ground/nodeRuntime';
import { runProgram } from '@main/ground/runProgram';
import { errorText } from '@shared/errorText';
import {
  type McpLaunchResolution,
  McpLaunchResolutionStatus,
  McpLaunchResolverKind,
  type McpServerRecord,
} from '@shared/mcp/records';
import { describeNpmFailure } from '@shared/npmFailure';
import type { McpStore } from '../servers/mcpStore';
import { installDirOf, readInstalledPackage } from './installedPackage';
import {
  createMcpLaunchSourceFingerprint,
  isNpxMcpServer,
  isReady,
  isRecoverableNodeRuntimeResolutionError,
} from './launchSource';
import { type NpxPackage, parseNpxArgs } from './packageSpec';

const NPM_VIEW_TIMEOUT_MS = 20_000;
const INSTALL_TIMEOUT_MS = 120_000;
/** An installation without a task that is this old has been given up. */
const STALE_INSTALLING_MS = INSTALL_TIMEOUT_MS + 30_000;

export interface LaunchResolverDeps {
  store: McpStore;
  node: NodeRuntime;
  /** The directory in which packages are installed. */
  installRoot: string;
  /** Returns the variables for npm. */
  getToolEnv(): Promise<Record<string, string>>;
  onChanged(): void;
  /** Called when a preparation has ended, also after a failure. */
  onResolutionReady(reason: string): void;
}

const STAGING_PREFIX = '.new-';

const log = (text: string) => console.log(`[McpLaunchResolver] ${text}`);
const warn = (text: string) => console.warn(`[McpLaunchResolver] ${text}`);

/** Installs the packages that servers run with `npx`, so that they start without a download. */
export class McpLaunchResolverManager {
  private readonly inFlight = new Map<string, Promise<void>>();
  private readonly startedAt = Date.now();

  constructor(private readonly deps: LaunchResolverDeps) {}

  canOptimize(server: McpServerRecord): boolean {
    return server.transportType === 'stdio' && isNpxMcpServer(server);
  }

  getReadyResolution(server: McpServerRecord): McpLaunchResolution | undefined {
    const { launchResolution: stored } = server;
    return isReady(stored) && this.isCurrent(server) ? stored : undefined;
  }

  /** Whether the stored preparation was made for the server as it is now. */
  isCurrent(server: McpServerRecord): boolean {
    return server.launchResolution?.sourceFingerprint === createMcpLaunchSourceFingerprint(server);
  }

  shouldStartResolution(server: McpServerRecord, status: McpLaunchResolutionStatus): boolean {
    const { id, name, launchResolution: stored } = server;
    if (status === McpLaunchResolutionStatus.Failed) {
      const isRecoverable = !!stored && this.isCurrent(server) && isRecoverableNodeRuntimeResolutionError(stored);
      if (isRecoverable) warn(`retrying recoverable Node runtime resolution failure for server "${name}"`);
      return isRecoverable;
    }
    if (status !== McpLaunchResolutionStatus.Installing) return true;
    if (this.inFlight.has(id)) return false;
    const { updatedAt = 0 } = stored ?? {};
    // An earlier run of the program cannot end its installations any more.
    const isStale = updatedAt < this.startedAt || Date.now() - updatedAt > STALE_INSTALLING_MS;
    if (isStale) warn(`retrying stale MCP launch installation for server "${name}"`);
    return isStale;
  }

  /** Starts a preparation in the background, unless one is running. */
  ensureResolved(serverId: string, reason: string): void {
    if (this.inFlight.has(serverId)) return;
    this.start(serverId, reason).catch(error =>
      console.error(`[McpLaunchResolver] background resolution failed for server ${serverId}`, error),
    );
  }

  /** Waits for the running preparation, or for a new one. */
  retry(serverId: string): Promise<void> {
    return this.inFlight.get(serverId) ?? this.start(serverId, 'manual-retry');
  }

  private start(serverId: string, reason: string): Promise<void> {
    const resolving = this.resolveServer(serverId, reason);
    const task = resolving
      .finally(() => this.inFlight.delete(serverId))
      // Only now: a server that was changed meanwhile has to be prepared again by what follows.
      .then(outcome => {
        if (outcome) this.deps.onResolutionReady(outcome);
      });
    this.inFlight.set(serverId, task);
    return task;
  }

  /** Returns the reason for applying the configuration again, if it has to be. */
  private async resolveServer(serverId: string, reason: string): Promise<string | undefined> {
    const { store, installRoot, onChanged } = this.deps;
    const server = store.getServer(serverId);
    if (!server?.enabled) return undefined;
    const { name, launchResolution: stored } = server;
    if (this.getReadyResolution(server)) {
      log(`"${name}" already has a ready launch resolution`);
      return undefined;
    }
    const source = { serverId, sourceFingerprint: createMcpLaunchSourceFingerprint(server) };
    const write = (resolution: Omit<McpLaunchResolution, 'serverId' | 'sourceFingerprint'>) => {
      // It may have been deleted meanwhile.
      if (store.getServer(serverId)) store.upsertLaunchResolution({ ...source, ...resolution });
      onChanged();
    };
    const refuse = (resolverKind: McpLaunchResolverKind, error: string) =>
      write({ resolverKind, status: McpLaunchResolutionStatus.Unsupported, error });

    if (!this.canOptimize(server)) {
      refuse(McpLaunchResolverKind.Raw, 'Only standard npx stdio MCP servers are optimized in this version.');
      return undefined;
    }
    const wanted = parseNpxArgs(server.args ?? []);
    if (!wanted) {
      refuse(McpLaunchResolverKind.Npx, 'This npx command shape is not supported for managed installation.');
      return undefined;
    }
    const { packageName, requestedVersion, extraArgs } = wanted;
    const installDir = installDirOf(installRoot, serverId, packageName);
    const base = { resolverKind: McpLaunchResolverKind.Npx, packageName, requestedVersion, installDir };

    const kept = isReady(stored) && this.findInstalled(stored!, wanted);
    if (kept) {
      log(`"${name}" keeps its installed package ${packageName} ${kept.version}`);
      write({ ...stored!, ...source, args: [kept.entry, ...extraArgs], updatedAt: undefined });
      return `mcp-launch-ready:${name}`;
    }

    fs.mkdirSync(installRoot, { recursive: true });
    write({ ...base, status: McpLaunchResolutionStatus.Installing });
    log(`installing ${wanted.installSpec} for "${name}" (${reason})`);
    const startedAt = Date.now();
    const elapsed = () => `${Date.now() - startedAt}ms`;
    try {
      const env = await this.deps.getToolEnv();
      await this.install(wanted, installDir, env);
      const { entry, version } = readInstalledPackage(installDir, packageName);
      const command = await this.deps.node.resolveNodeRuntimeForSpawn(env);
      const now = Date.now();
      log(`launch path of "${name}" is ready (${elapsed()}, version ${version})`);
      write({
        ...base,
        status: McpLaunchResolutionStatus.Ready,
        resolvedVersion: version,
        command,
        args: [entry, ...extraArgs],
        env: {},
        installedAt: now,
        resolvedAt: now,
        updatedAt: now,
      });
      return `mcp-launch-ready:${name}`;
    } catch (error) {
      warn(`failed to resolve MCP server "${name}" (${elapsed()}): ${errorText(error)}`);
      write({ ...base, status: McpLaunchResolutionStatus.Failed, error: errorText(error) });
      return `mcp-launch-failed:${name}`;
    }
  }

  /**
   * Returns the package if it is the wanted one. It is not installed again after a change of the server's variables,
   * because some servers keep their data in it.
   */
  private findInstalled(stored: McpLaunchResolution, { packageName, requestedVersion }: NpxPackage) {
    const { installDir } = stored;
    if (!installDir || stored.packageName !== packageName || stored.requestedVersion !== requestedVersion) {
      return undefined;
    }
    try {
      const found = readInstalledPackage(installDir, packageName);
      return fs.existsSync(found.entry) ? found : undefined;
    } catch {
      return undefined;
    }
  }

  private async install({ installSpec }: NpxPackage, installDir: string, env: Record<string, string>): Promise<void> {
    const { command, baseArgs } = this.deps.node.resolveNodePackageCliCommand('npm');
    const npm = async (what: string, args: string[], timeoutMs: number) => {
      const result = await runProgram(command, [...baseArgs, what, ...args], { env, timeoutMs });
      log(`npm ${what} ended with code ${result.code} (${result.durationMs}ms)`);
      if (result.code !== 0)
        throw new Error(describeNpmFailure(result.stderr) || `npm ${what} exited with code ${result.code}`);
    };
    await npm('view', [installSpec, 'version', '--json'], NPM_VIEW_TIMEOUT_MS);
    const options = ['--omit=dev', '--no-audit', '--no-fund'];
    await this.removeInterrupted();
    // npm takes half a package for a whole one, and the npm of an earlier run may still be at work. So packages are
    // complete before they get into their place.
    const staging = await fs.promises.mkdtemp(path.join(this.deps.installRoot, STAGING_PREFIX));
    try {
      const fresh = path.join(staging, 'new');
      // Some servers keep their data in their package, which npm leaves alone if its version stays.
      if (fs.existsSync(installDir)) {
        await fs.promises.cp(installDir, fresh, { recursive: true, verbatimSymlinks: true });
      } else await fs.promises.mkdir(fresh);
      await npm('install', ['--prefix', fresh, ...options, installSpec], INSTALL_TIMEOUT_MS);
      exchangeDirectory(fresh, installDir, path.join(staging, 'old'));
    } finally {
      await removeQuietly(staging);
    }
  }

  /** Removes what an earlier run of the program was installing when it ended. */
  private async removeInterrupted(): Promise<void> {
    const { installRoot } = this.deps;
    for (const name of fs.readdirSync(installRoot)) {
      const directory = path.join(installRoot, name);
      if (!name.startsWith(STAGING_PREFIX)) continue;
      const madeAt = fs.statSync(directory, { throwIfNoEntry: false })?.mtimeMs ?? this.startedAt;
      if (madeAt < this.startedAt) await removeQuietly(directory);
    }
  }
}

/** What cannot be removed now is removed by a later installation. */
const removeQuietly = (directory: string) =>
  fs.promises.rm(directory, { recursive: true, force: true }).catch(() => {});

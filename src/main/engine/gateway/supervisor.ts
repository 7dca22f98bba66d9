import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { gwDiagTs } from '@main/ground/localTime';
import { errorText } from '@shared/errorText';
import { OpenClawEnginePhase, type OpenClawEngineStatus } from '@shared/openclawEngine/records';
import { ensureBareEntryFiles } from '../installation/bareEntryFiles';
import { resolveCommandEntry } from '../installation/entry';
import { resolveOpenClawEntry } from '../installation/launcher';
import type { OpenClawRuntimeMetadata } from '../installation/runtimeDirectory';
import { ensureBundledCliShims } from '../installation/shims';
import { migrateRuntimeData } from '../migrations/migrateRuntimeData';
import { AutomaticRestart, GATEWAY_MAX_RESTART_ATTEMPTS } from './automaticRestart';
import {
  buildOpenClawGatewayExecArgv,
  isGatewayPortTaken,
  isOpenClawConfigStartupFailure,
  isOpenClawGatewayHeapOutOfMemory,
  type OpenClawGatewayFailure,
} from './failures';
import { GatewayProcess } from './gatewayProcess';
import { isGatewayHealthy } from './health';
import { type GatewayLog, rewriteUtcTimestamps } from './logs';
import { chooseGatewayPort, DEFAULT_GATEWAY_PORT } from './port';
import type { GatewayStateFiles } from './stateFiles';
import { describeInstallation, type EngineStatus, type StoredStatus } from './status';

const GATEWAY_BOOT_TIMEOUT_MS = 300_000;
const READINESS_POLL_MS = 600;

/** After running this long, the next crash counts as the first again. */
const SOUND_RUN_MS = 60_000;

/** After losing so many ports to other programs, a start counts as failed. */
const MAX_LOST_PORTS = 5;

export interface SupervisorDeps {
  status: EngineStatus;
  files: GatewayStateFiles;
  log: GatewayLog;
  platform: NodeJS.Platform;
  baseDir: string;
  stateDir: string;
  resolveRuntime(): OpenClawRuntimeMetadata;
  /** Tries to complete a runtime without an entry. Never throws. */
  recoverRuntime(reason: string): Promise<void>;
  /** Returns the environment for the gateway, which passes it on to the agent's commands. */
  buildGatewayEnv(commandDir: string | null): Promise<Record<string, string>>;
  disconnectGatewayClient(): void | Promise<void>;
}

/** How long to wait for the gateway's own message after its port has answered. */
const ANNOUNCEMENT_GRACE_MS = 10_000;
const pause = (end: AbortSignal, longest = READINESS_POLL_MS) =>
  wait(longest, undefined, { signal: end }).catch(() => {});

/** Outside the state directory, because backups compare a checksum of that. */
const buildOpenClawCompileCacheEnv = (compileCacheDir: string) => ({
  NODE_COMPILE_CACHE: compileCacheDir,
  OPENCLAW_PACKAGED_COMPILE_CACHE_RESPAWNED: '1',
});

/** Starts and stops the gateway, and restarts it after a crash. There is never more than one. */
export class GatewaySupervisor {
  port: number | null = null;
  generation = 0;
  lastFailure: OpenClawGatewayFailure | null = null;
  /** Used when the gateway is started the next time. */
  secretEnvVars: Record<string, string> = {};

  private gateway: GatewayProcess | null = null;
  private secretEnvVarsOfGateway = this.secretEnvVars;
  private starting: { promise: Promise<OpenClawEngineStatus>; abort: AbortController } | null = null;
  private lostPorts = 0;
  private stopping: Promise<void> | null = null;
  private isDisposed = false;
  private readonly automaticRestart = new AutomaticRestart(() => void this.startGateway('auto-restart-after-crash'));

  constructor(private readonly deps: SupervisorDeps) {}

  /** Whether a gateway is running and has finished starting. */
  get isServing(): boolean {
    return !this.starting && Boolean(this.gateway?.alive);
  }

  /** The values that the running gateway was started with. */
  get secretEnvVarsInUse(): Record<string, string> {
    return this.gateway?.alive ? this.secretEnvVarsOfGateway : this.secretEnvVars;
  }

  /**
   * Calls during a start share it. If the gateway or its start is being stopped, waits for that and then starts again:
   * the next gateway may listen on another port.
   */
  async startGateway(reason = 'unknown'): Promise<OpenClawEngineStatus> {
    while (this.starting) {
      console.log(`${gwDiagTs()} startGateway: start already in progress (reason=${reason})`);
      const { promise, abort } = this.starting;
      if (!abort.signal.aborted) return promise;
      await promise;
    }
    const { status } = this.deps;
    console.log(`${gwDiagTs()} startGateway: reason=${reason}, phase=${status.phase}, port=${this.port ?? 'none'}`);
    const serves = status.phase === OpenClawEnginePhase.Running && this.gateway?.alive && !this.stopping;
    if (serves) return status.get();
    const abort = new AbortController();
    const promise = this.start(abort.signal).finally(() => {
      this.starting = null;
    });
    this.starting = { promise, abort };
    return promise;
  }

  async stopGateway(): Promise<void> {
    this.starting?.abort.abort();
    this.automaticRestart.cancel();
    this.stopping ??= this.stopCurrent().finally(() => {
      this.stopping = null;
    });
    await this.stopping;
  }

  /** Stops the gateway and cancels a restart that is in progress. */
  async dispose(): Promise<void> {
    this.isDisposed = true;
    await this.stopGateway();
  }

  async restartGateway(reason = 'unknown'): Promise<OpenClawEngineStatus> {
    const pid = this.gateway?.pid ?? 'none';
    console.log(`${gwDiagTs()} restartGateway: reason=${reason}, pid=${pid}, port=${this.port ?? 'none'}`);
    await this.deps.disconnectGatewayClient();
    await this.stopGateway();
    this.automaticRestart.reset();
    return this.startGateway(`restart:${reason}`);
  }

  /** The status of a running gateway. The port is later read from the message. */
  runningStatus(): StoredStatus {
    return {
      phase: OpenClawEnginePhase.Running,
      version: this.deps.status.version,
      message: `OpenClaw gateway is running (loopback:${this.port}).`,
      canRetry: false,
    };
  }

  private async stopCurrent(): Promise<void> {
    const { gateway } = this;
    if (gateway) {
      console.log('[OpenClaw] stopping gateway process...');
      await gateway.stop();
      console.log('[OpenClaw] gateway process stopped');
      this.gateway = null;
    }
    this.deps.status.set(
      describeInstallation(this.deps.resolveRuntime(), 'OpenClaw runtime is ready. Gateway is stopped.'),
    );
  }

  private async start(stopped: AbortSignal): Promise<OpenClawEngineStatus> {
    const { status } = this.deps;
    try {
      await this.stopping;
      // Wait until a previous crash has been handled, or its error would appear during the new start.
      if (!this.gateway?.alive) await this.gateway?.ended;
      this.automaticRestart.cancel();
      this.lostPorts = 0;
      let gateway: GatewayProcess | null;
      do {
        gateway = this.gateway?.alive ? this.gateway : await this.spawn(stopped);
        if (gateway) await this.bringUp(gateway, stopped);
      } while (gateway?.hasLostPort);
    } catch (error) {
      console.error(`${gwDiagTs()} startGateway failed:`, error);
      if (!stopped.aborted) status.setError(errorText(error));
    }
    return status.get();
  }

  /** Returns null if there is no runtime, or if a stop came first. */
  private async spawn(stopped: AbortSignal): Promise<GatewayProcess | null> {
    if (stopped.aborted || this.isDisposed) return null;
    const { status, files, platform, baseDir, stateDir } = this.deps;
    const runtime = this.deps.resolveRuntime();
    if (!runtime.root) {
      status.set(describeInstallation(runtime));
      return null;
    }
    const entry = await this.prepareEntry(runtime.root);
    if (stopped.aborted) return null;
    if (!entry) {
      status.setError('OpenClaw runtime is incomplete (runtime_entry_missing). Run the set-up again.');
      return null;
    }
    this.showProgress(0);
    const token = files.ensureGatewayToken();
    files.ensureConfigFile();
    const toolEnv = await this.deps.buildGatewayEnv(ensureBundledCliShims(stateDir, platform));
    const { configPath } = files;
    await migrateRuntimeData({ stateDir, runtimeRoot: runtime.root, env: toolEnv, configPath, stopped });
    // Choose the port last, because another program could take it before the gateway listens.
    const port = await chooseGatewayPort(DEFAULT_GATEWAY_PORT, [this.port, files.readGatewayPort()]);
    if (stopped.aborted) return null;
    this.port = port;
    files.writeGatewayPort(port);
    this.secretEnvVarsOfGateway = this.secretEnvVars;
    this.gateway = new GatewayProcess({
      generation: ++this.generation,
      command: process.execPath,
      args: [...buildOpenClawGatewayExecArgv(toolEnv.NODE_OPTIONS), entry, 'gateway', '--port', String(port)],
      cwd: baseDir,
      env: {
        ...toolEnv,
        ...this.secretEnvVars,
        ...buildOpenClawCompileCacheEnv(path.join(baseDir, 'compile-cache')),
        OPENCLAW_GATEWAY_TOKEN: token,
        OPENCLAW_HOME: baseDir,
        OPENCLAW_STATE_DIR: stateDir,
        OPENCLAW_CONFIG_PATH: configPath,
        OPENCLAW_PARENT_PID: String(process.pid),
        CRUBELAI_OPENCLAW_ENTRY: resolveCommandEntry(runtime.root) ?? entry,
      },
      onOutput: (gateway, source, chunk) => this.handleOutput(gateway, source, chunk),
      onError: (gateway, error) => this.handleError(gateway, error),
      onExit: (gateway, code, signal) => this.handleExit(gateway, code, signal),
    });
    return this.gateway;
  }

  /** Returns the file that starts the gateway, or null if the runtime is incomplete. */
  private async prepareEntry(root: string): Promise<string | null> {
    const { platform, recoverRuntime } = this.deps;
    const prepare = async () => {
      await ensureBareEntryFiles(root, platform);
      return resolveOpenClawEntry(root, platform);
    };
    const entry = await prepare();
    if (entry) return entry;
    await recoverRuntime('gateway-start');
    return prepare();
  }

  private async bringUp(gateway: GatewayProcess, stopped: AbortSignal): Promise<void> {
    const healthy = await this.waitForGatewayReady(gateway, this.port!, stopped);
    if (stopped.aborted) return;
    // `ended` returns the status with the reason.
    if (!gateway.alive) return gateway.ended;
    if (healthy) {
      gateway.healthySince ??= performance.now();
      this.deps.status.set(this.runningStatus());
      return;
    }
    await gateway.stop();
    if (!stopped.aborted) {
      const seconds = GATEWAY_BOOT_TIMEOUT_MS / 1000;
      this.deps.status.setError(`OpenClaw gateway did not answer within ${seconds} seconds and was stopped.`);
    }
  }

  private async waitForGatewayReady(gateway: GatewayProcess, port: number, stopped: AbortSignal): Promise<boolean> {
    const startedAt = performance.now();
    for (let poll = 1; ; poll++) {
      if (stopped.aborted) {
        console.log('[OpenClaw] waitForGatewayReady: shutdown requested, giving up');
        return false;
      }
      if (!gateway.alive) {
        console.warn('[OpenClaw] waitForGatewayReady: gateway process is gone (exited early), giving up');
        return false;
      }
      const hadAnnounced = gateway.announced.aborted;
      const healthy = await isGatewayHealthy(port, poll % 10 === 0);
      const elapsed = Math.round(performance.now() - startedAt);
      if (healthy) {
        // The answer may come from another program that has taken the port. Wait until our gateway reports itself or
        // ends.
        await pause(AbortSignal.any([stopped, gateway.announced]), ANNOUNCEMENT_GRACE_MS);
        console.log(`[OpenClaw] gateway is ready after ${elapsed}ms (${poll} polls)`);
        return true;
      }
      if (elapsed >= GATEWAY_BOOT_TIMEOUT_MS) {
        console.error(`[OpenClaw] gateway was not ready after ${elapsed}ms (${poll} polls)`);
        return false;
      }
      if (!stopped.aborted && gateway.alive) this.showProgress(elapsed);
      if (poll % 5 === 0) console.log(`[OpenClaw] waiting for the gateway: poll ${poll}, ${elapsed}ms`);
      // Continue as soon as the gateway reports that it is ready, which is long before the next check.
      await pause(hadAnnounced ? stopped : AbortSignal.any([stopped, gateway.announced]));
    }
  }

  private showProgress(elapsed: number): void {
    this.deps.status.set({
      phase: OpenClawEnginePhase.Starting,
      version: this.deps.status.version,
      progressPercent: Math.min(90, Math.round(10 + (elapsed / GATEWAY_BOOT_TIMEOUT_MS) * 80)),
      message: `Starting OpenClaw gateway... (${Math.round(elapsed / 1000)}s)`,
      canRetry: false,
    });
  }

  private handleOutput(gateway: GatewayProcess, source: 'stdout' | 'stderr', chunk: string): void {
    this.deps.log.write(source, chunk);
    if (source === 'stderr') this.recordGatewayFatalFailure(gateway, gateway.recentOutput.join('\n'));
    if (chunk.includes('[gateway]')) {
      const summary = chunk.split(/\r?\n/, 1)[0]!.trim();
      console.log(`[OpenClaw] startup milestone (${Date.now() - gateway.spawnedAt}ms since spawn): ${summary}`);
    }
    const write = source === 'stderr' ? console.error : console.log;
    write(`[OpenClaw ${source}] ${rewriteUtcTimestamps(chunk)}`);
  }

  private handleError(gateway: GatewayProcess, error: Error): void {
    console.error(`${gwDiagTs()} gateway process error:`, error);
    if (!gateway.exitExpected) this.deps.status.setError(`OpenClaw gateway process error: ${error.message}`);
  }

  private handleExit(gateway: GatewayProcess, code: number | null, signal: string | null): void {
    console.log(`${gwDiagTs()} gateway exited: code=${code}, signal=${signal ?? 'none'}`);
    if (this.gateway === gateway) this.gateway = null;
    if (!this.gateway) this.deps.log.close();
    if (gateway.exitExpected) return;
    const tail = gateway.recentOutput.join('\n');
    // Two workbenches that start at the same moment choose the same port. The slower one starts again with another.
    gateway.hasLostPort = this.starting !== null && isGatewayPortTaken(tail) && ++this.lostPorts < MAX_LOST_PORTS;
    if (gateway.hasLostPort) return;
    if (tail) console.error(`${gwDiagTs()} last output before the gateway ended:\n${tail}`);
    this.recordGatewayFatalFailure(gateway, tail);
    if (gateway.failure) {
      gateway.failure = { ...gateway.failure, exitCode: code };
      this.lastFailure = gateway.failure;
    }
    if (gateway.healthySince && performance.now() - gateway.healthySince >= SOUND_RUN_MS) this.automaticRestart.reset();
    const { status } = this.deps;
    if (isOpenClawConfigStartupFailure(tail)) {
      console.error(`${gwDiagTs()} openclaw.json is invalid: no automatic restart`);
      this.automaticRestart.reset();
      status.setError(
        'OpenClaw gateway startup stopped because openclaw.json is invalid. Repair the config or use Quick Repair before restarting.',
      );
      return;
    }
    // If the process could not be started, that error has already been reported.
    if (gateway.pid !== undefined) {
      const happened = gateway.failure ? 'ran out of JavaScript heap memory' : 'exited unexpectedly';
      status.setError(`OpenClaw gateway ${happened} (code=${code}).`);
    }
    if (this.automaticRestart.schedule()) return;
    console.error(`${gwDiagTs()} gateway restart limit reached`);
    status.setError(
      `OpenClaw gateway failed to start after ${GATEWAY_MAX_RESTART_ATTEMPTS} attempts. Check model configuration or restart manually.`,
    );
  }

  private recordGatewayFatalFailure(gateway: GatewayProcess, output: string): void {
    if (gateway.failure || !isOpenClawGatewayHeapOutOfMemory(output)) return;
    gateway.failure = { generation: gateway.generation, kind: 'heap_out_of_memory', detectedAt: performance.now() };
    this.lastFailure = gateway.failure;
    console.error(`${gwDiagTs()} gateway failure: heap_out_of_memory (generation ${gateway.generation})`);
  }
}

/*
 * Gives the rest of the program one object through which to start, stop and observe the gateway.
 * The constructor creates the directories and hands a shared status, the state files and a log to
 * one supervisor, which does the starting and stopping. Listeners hear of changes through that
 * status object, which the installer recovery also receives. Runtime metadata is requested again
 * whenever it is needed, not kept in a field.
 */
import fs from 'node:fs';
import path from 'node:path';
import { RUNTIME_STATE_DIR } from '@main/ground/constants';
import { OpenClawEnginePhase, type OpenClawEngineStatus } from '@shared/openclawEngine/records';
import { resolveGatewayClientEntry } from '../installation/entry';
import type { RuntimeExtensions } from '../installation/extensions';
import { DEFAULT_OPENCLAW_VERSION, type ProgramPlace, resolveRuntimeMetadata } from '../installation/runtimeDirectory';
import type { OpenClawGatewayFailure } from './failures';
import { findOpenClawDailyLogDir, GatewayLog, getGatewayLogPath, getRecentGatewayLogEntries } from './logs';
import { maybeRecoverInstallerResources } from './recovery';
import { GatewayStateFiles } from './stateFiles';
import { describeInstallation, EngineStatus } from './status';
import { GatewaySupervisor, type SupervisorDeps } from './supervisor';

/** Everything needed to connect to the gateway. */
export interface GatewayConnectionInfo {
  version: string | null;
  /**
   * The supervisor's port, or else the one stored in the state files. A port, and so a `url`,
   * therefore does not prove that a gateway is running.
   */
  port: number | null;
  token: string | null;
  url: string | null;
  /** The runtime's client module. */
  clientEntryPath: string | null;
  /** Identifies the gateway process, to match a failure with the connection. */
  generation: number;
}

export interface EngineManagerDeps extends Pick<SupervisorDeps, 'buildGatewayEnv' | 'disconnectGatewayClient'> {
  place: ProgramPlace;
  extensions: Pick<RuntimeExtensions, 'prepareRuntime'>;
}

/** Manages the runtime's paths, status and gateway. */
export class OpenClawEngineManager {
  private readonly baseDir: string;
  private readonly logsDir: string;
  private readonly stateDir: string;
  private readonly files: GatewayStateFiles;
  private readonly status: EngineStatus;
  private readonly supervisor: GatewaySupervisor;

  constructor(private readonly deps: EngineManagerDeps) {
    this.baseDir = path.join(deps.place.userData, 'openclaw');
    this.logsDir = path.join(this.baseDir, 'logs');
    this.stateDir = path.join(deps.place.userData, RUNTIME_STATE_DIR);
    // `GatewayLog` opens its files here and does not create the directory itself, so it must exist
    // before the first write.
    fs.mkdirSync(this.logsDir, { recursive: true });
    fs.mkdirSync(this.stateDir, { recursive: true });
    this.files = new GatewayStateFiles(this.stateDir);
    // The callback is handed over before `supervisor` is assigned, so `knownPort` must cope with a
    // missing supervisor.
    this.status = new EngineStatus(describeInstallation(this.resolveRuntimeMetadata()), () => this.knownPort());
    this.supervisor = new GatewaySupervisor({
      ...deps,
      status: this.status,
      files: this.files,
      log: new GatewayLog(this.logsDir),
      platform: deps.place.platform,
      recoverRuntime: reason => maybeRecoverInstallerResources(deps.place, this.status, reason),
      baseDir: this.baseDir,
      stateDir: this.stateDir,
      resolveRuntime: () => this.resolveRuntimeMetadata(),
    });
  }

  getStatus(): OpenClawEngineStatus {
    return this.status.get();
  }

  onStatus(listener: (status: OpenClawEngineStatus) => void): () => void {
    return this.status.onChange(listener);
  }

  /** Checks the installation and prepares its extensions. */
  ensureReady(): OpenClawEngineStatus {
    const runtime = this.resolveRuntimeMetadata();
    if (runtime.root) this.deps.extensions.prepareRuntime(runtime.root);
    // A running gateway keeps its status, which a description of the mere installation would
    // otherwise replace.
    if (runtime.root && this.status.phase === OpenClawEnginePhase.Running) return this.getStatus();
    return this.status.set(describeInstallation(runtime));
  }

  /** Shows an error from another part of the program. It disappears with the next change of the gateway's state. */
  setExternalError(message: string): OpenClawEngineStatus {
    return this.status.setExternalError(message, this.resolveRuntimeMetadata().version ?? this.status.version);
  }

  clearExternalError(): void {
    // The new status is computed from the present state: the running status if the gateway serves,
    // otherwise a fresh description of the installation.
    this.status.replaceExternalError(() =>
      this.supervisor.isServing ? this.supervisor.runningStatus() : describeInstallation(this.resolveRuntimeMetadata()),
    );
  }

  startGateway(reason?: string): Promise<OpenClawEngineStatus> {
    return this.supervisor.startGateway(reason);
  }

  stopGateway(): Promise<void> {
    return this.supervisor.stopGateway();
  }

  restartGateway(reason?: string): Promise<OpenClawEngineStatus> {
    return this.supervisor.restartGateway(reason);
  }

  dispose(): Promise<void> {
    return this.supervisor.dispose();
  }

  getGatewayConnectionInfo(): GatewayConnectionInfo {
    const { root, version } = this.resolveRuntimeMetadata();
    const port = this.knownPort();
    return {
      version,
      port,
      token: this.getGatewayToken(),
      url: port === null ? null : `ws://127.0.0.1:${port}`,
      clientEntryPath: root && resolveGatewayClientEntry(root),
      generation: this.supervisor.generation,
    };
  }

  getLastGatewayFailure(maxAgeMs = 60_000): OpenClawGatewayFailure | null {
    const failure = this.supervisor.lastFailure;
    // `detectedAt` must come from `performance.now()` too, a clock that does not jump with the
    // system time. By default a failure 59 seconds old is returned and one 61 seconds old is not.
    // Callers get a shallow copy.
    return failure && performance.now() - failure.detectedAt <= maxAgeMs ? { ...failure } : null;
  }

  /** Returns the values for placeholders in `openclaw.json` that the gateway was started with. */
  getSecretEnvVars(): Record<string, string> {
    return this.supervisor.secretEnvVarsInUse;
  }

  setSecretEnvVars(vars: Record<string, string>): void {
    // Changes the values held by the supervisor, while `getSecretEnvVars` reads those in use, so a
    // new value need not show up there at once.
    this.supervisor.secretEnvVars = vars;
  }

  getDesiredVersion(): string {
    return this.resolveRuntimeMetadata().version ?? DEFAULT_OPENCLAW_VERSION;
  }

  getBaseDir(): string {
    return this.baseDir;
  }

  getStateDir(): string {
    return this.stateDir;
  }

  getConfigPath(): string {
    return this.files.configPath;
  }

  getGatewayToken(): string | null {
    return this.files.readGatewayToken();
  }

  getGatewayLogPath(): string {
    // Worked out for today's date at each call, so a path kept past midnight names yesterday's
    // file.
    return getGatewayLogPath(this.logsDir);
  }

  getRecentGatewayLogEntries() {
    return getRecentGatewayLogEntries(this.logsDir);
  }

  getOpenClawDailyLogDir(): string | null {
    return findOpenClawDailyLogDir(this.resolveRuntimeMetadata().root);
  }

  resolveRuntimeMetadata() {
    return resolveRuntimeMetadata(this.deps.place);
  }

  private knownPort(): number | null {
    // `?.` covers the time before the constructor has assigned the supervisor; the file covers the
    // time when the supervisor has no port.
    return this.supervisor?.port ?? this.files.readGatewayPort();
  }
}

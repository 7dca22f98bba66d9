import { gwDiagTs } from '@main/ground/localTime';
import type { McpRuntime } from '@main/mcp';
import { OpenClawEnginePhase, type OpenClawEngineStatus } from '@shared/openclawEngine/records';
import type { ConfigApply } from './apply/configApply';
import type { OpenClawEngineManager } from './gateway/manager';
import { SingleFlight } from './singleFlight';

export interface OpenClawBootstrapOptions {
  reason?: string;
  /** Stops the gateway and prepares the runtime again. */
  forceReinstall?: boolean;
}

export interface BootstrapDeps {
  manager: OpenClawEngineManager;
  mcp: Pick<McpRuntime, 'startAskUserServer' | 'getAskUserCallbackUrl'>;
  configApply: ConfigApply;
  ensureDefaultIdentity(): void;
  /** Settles when no refresh of the account's token is under way. */
  waitForPendingTokenRefresh(): Promise<void>;
}

/** Starts the runtime, either with the program or when it is first needed. */
export class Bootstrap {
  private readonly flight = new SingleFlight<OpenClawEngineStatus>();

  constructor(private readonly deps: BootstrapDeps) {}

  get inFlight(): Promise<OpenClawEngineStatus> | null {
    return this.flight.current;
  }

  /** Never throws. Calls during a run share its result. */
  run(options: OpenClawBootstrapOptions = {}): Promise<OpenClawEngineStatus> {
    return this.flight.run(() => this.start(options));
  }

  /** Has to be called before using the gateway. It is only usable in the phase `running`. */
  async ensureRunning(): Promise<OpenClawEngineStatus> {
    const { manager, configApply, waitForPendingTokenRefresh } = this.deps;
    configApply.runPendingRestart();
    await waitForPendingTokenRefresh();
    // Waited for last: a change that begins after this could restart the gateway under the new work.
    const pending = await configApply.wait('cowork engine startup');
    if (pending) return pending;
    const { phase } = manager.getStatus();
    if (phase === OpenClawEnginePhase.Starting || phase === OpenClawEnginePhase.Running) return manager.getStatus();
    await this.startAskUserServer('ensureRunning');
    const applied = await configApply.sync({ reason: 'ensureRunning:mcpConfig', restartGatewayIfRunning: false });
    if (!applied.success) console.error('[OpenClaw] ensureRunning: config sync failed:', applied.error);
    console.log(`${gwDiagTs()} ensureRunning: gateway not running (phase=${phase}), starting`);
    return manager.startGateway('ensure-running-for-cowork');
  }

  private async start({ reason = 'unknown', forceReinstall }: OpenClawBootstrapOptions): Promise<OpenClawEngineStatus> {
    const { manager, mcp, configApply } = this.deps;
    const startedAt = Date.now();
    const elapsed = () => `${Date.now() - startedAt}ms`;
    try {
      console.log(`[OpenClaw] bootstrap starting (reason=${reason})`);
      await this.startAskUserServer('bootstrap');
      const askUserUrl = mcp.getAskUserCallbackUrl();
      console.log(`[OpenClaw] bootstrap: AskUser server setup done (${elapsed()}), askUserUrl=${askUserUrl}`);
      this.writeDefaultIdentity();

      const applied = await configApply.sync({ reason: `bootstrap:${reason}`, restartGatewayIfRunning: false });
      console.log(`[OpenClaw] bootstrap: syncOpenClawConfig done (${elapsed()}), success=${applied.success}`);
      if (!applied.success) return applied.status ?? manager.getStatus();

      if (forceReinstall) {
        console.log(`${gwDiagTs()} bootstrap: forceReinstall requested, stopping gateway before reinstall`);
        await manager.stopGateway();
        console.log(`[OpenClaw] bootstrap: stopGateway done (${elapsed()})`);
      }
      const ready = manager.ensureReady();
      console.log(`[OpenClaw] bootstrap: ensureReady done (${elapsed()}), phase=${ready.phase}`);
      if (ready.phase !== OpenClawEnginePhase.Ready && ready.phase !== OpenClawEnginePhase.Running) return ready;

      const status = await manager.startGateway(`bootstrap:${reason}`);
      console.log(`[OpenClaw] bootstrap completed (${elapsed()}), phase=${status.phase}`);
      return status;
    } catch (error) {
      console.error(`[OpenClaw] bootstrap failed (${reason}, ${elapsed()}):`, error);
      return manager.getStatus();
    }
  }

  /** If this fails, the agent can still work, but not ask questions. */
  private async startAskUserServer(where: string): Promise<void> {
    try {
      await this.deps.mcp.startAskUserServer();
    } catch (error) {
      console.error(`[OpenClaw] ${where}: AskUser server startup failed (non-fatal):`, error);
    }
  }

  private writeDefaultIdentity(): void {
    try {
      this.deps.ensureDefaultIdentity();
    } catch (error) {
      console.warn('[OpenClaw] bootstrap: ensureDefaultIdentity failed (non-fatal):', error);
    }
  }
}

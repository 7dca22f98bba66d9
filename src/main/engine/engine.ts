import path from 'node:path';
import type { MainBridge } from '@main/bridge';
import type { ComputerUse } from '@main/computerUse';
import { NodeRuntime } from '@main/ground/nodeRuntime';
import { McpRuntime, type McpRuntimeDeps, McpServers, type McpStore } from '@main/mcp';
import type { CoworkApiConfig } from '@main/providers';
import { mcp } from '@shared/mcp/bridge';
import { engine } from '@shared/openclawEngine/bridge';
import {
  OpenClawEnginePhase,
  type OpenClawEngineStatus,
  type OpenClawGatewayRepairResult,
} from '@shared/openclawEngine/records';
import type { Shell } from '@shell/types';
import { ConfigApply } from './apply/configApply';
import { AttachedAdapter } from './attachedAdapter';
import { Bootstrap, type BootstrapDeps, type OpenClawBootstrapOptions } from './bootstrap';
import { AgentEnvironment } from './environment/agentEnvironment';
import type { SystemProxy } from './environment/systemProxy';
import { OpenClawEngineManager } from './gateway/manager';
import { RuntimeExtensions } from './installation/extensions';
import { listRuntimeRootCandidates } from './installation/runtimeDirectory';
import { repairGatewayState } from './repair/repairGatewayState';
import { SingleFlight } from './singleFlight';
import type {
  ConfigSyncInputs,
  OpenClawConfigApplyOptions,
  OpenClawConfigApplyResult,
  OpenClawConfigSync,
  RuntimeAdapter,
} from './types';

export interface EngineDeps extends Pick<BootstrapDeps, 'waitForPendingTokenRefresh'>, McpRuntimeDeps {
  app: Pick<Shell['app'], 'paths' | 'packaged'>;
  bridge: Pick<MainBridge, 'publish'>;
  mcpStore: McpStore;
  computerUse: Pick<ComputerUse, 'resolveServer'>;
  systemProxy: SystemProxy;
  getCurrentApiConfig(): CoworkApiConfig | null;
}

/** Controls the agent runtime for the rest of the program. */
export class Engine {
  readonly environment: AgentEnvironment;
  readonly extensions: RuntimeExtensions;
  readonly node: NodeRuntime;
  readonly mcpServers: McpServers;

  private readonly runtimeRoots: string[];
  private readonly manager: OpenClawEngineManager;
  private readonly mcp: McpRuntime;
  private readonly adapter = new AttachedAdapter();
  private readonly configApply: ConfigApply;
  private readonly bootstrap: Bootstrap;
  private readonly repair = new SingleFlight<OpenClawGatewayRepairResult>();
  private configSync: OpenClawConfigSync | null = null;

  constructor(private readonly deps: EngineDeps) {
    const { paths, packaged } = deps.app;
    const place = { ...paths, packaged, platform: process.platform };
    this.environment = new AgentEnvironment({ ...deps, place });
    this.extensions = new RuntimeExtensions(place);
    this.runtimeRoots = listRuntimeRootCandidates(place);
    this.mcp = new McpRuntime(deps);
    const executable = this.environment.getElectronNodeRuntimePath();
    this.node = new NodeRuntime({ ...place, executable });
    this.mcpServers = this.openMcpServers();
    this.manager = new OpenClawEngineManager({
      place,
      extensions: this.extensions,
      buildGatewayEnv: commandDir => this.environment.getGatewayEnv(commandDir),
      disconnectGatewayClient: () => this.adapter.disconnectGatewayClient(),
    });
    this.manager.onStatus(status => this.forwardOpenClawStatus(status));
    this.configApply = new ConfigApply({
      manager: this.manager,
      adapter: this.adapter,
      mcpServers: this.mcpServers,
      getConfigSync: () => this.getConfigSync(),
    });
    this.bootstrap = new Bootstrap({
      ...deps,
      manager: this.manager,
      mcp: this.mcp,
      configApply: this.configApply,
      ensureDefaultIdentity: () => this.getConfigSync().ensureDefaultIdentity(),
    });
  }

  getOpenClawEngineManager(): OpenClawEngineManager {
    return this.manager;
  }

  getMcpRuntime(): McpRuntime {
    return this.mcp;
  }

  getConfigSyncInputs(): ConfigSyncInputs {
    return {
      engineManager: this.manager,
      extensions: this.extensions,
      runtimeRoots: this.runtimeRoots,
      systemProxy: this.deps.systemProxy,
      getResolvedMcpServers: () => this.mcpServers.getResolvedServersCache(),
      getAskUserCallbackUrl: () => this.mcp.getAskUserCallbackUrl(),
      getMediaCallbackUrl: () => this.mcp.getMediaCallbackUrl(),
      getMcpBridgeSecret: () => this.mcp.getBridgeSecret(),
    };
  }

  /** Has to be called once before the bootstrap. The writer is created after the engine. */
  attachConfigSync(configSync: OpenClawConfigSync): void {
    this.configSync = configSync;
  }

  /** Has to be called once before the bootstrap. The client is created after the engine. */
  attachRuntimeAdapter(adapter: RuntimeAdapter): void {
    this.adapter.attach(adapter);
  }

  /** Adds work during which the gateway is not restarted either. */
  alsoBusyWhile(isBusy: () => boolean): void {
    this.adapter.alsoBusyWhile(isBusy);
  }

  /** Whether the gateway is working. It is not restarted then. */
  hasActiveGatewayWorkloads(): boolean {
    return this.adapter.hasActiveGatewayWorkloads();
  }

  /** Applies changed settings to the runtime. Never throws; the result contains errors. */
  syncOpenClawConfig(options: OpenClawConfigApplyOptions = { reason: 'unknown' }): Promise<OpenClawConfigApplyResult> {
    return this.configApply.sync(options);
  }

  /** Waits for pending changes. Returns a status if the gateway can't be used yet. */
  waitForOpenClawConfigApply(context: string): Promise<OpenClawEngineStatus | null> {
    return this.configApply.wait(context);
  }

  scheduleDeferredGatewayRestart(reason: string): void {
    this.configApply.scheduleDeferredRestart(reason);
  }

  /** Prepares configuration and runtime, and starts the gateway. Never throws; the status contains errors. */
  bootstrapOpenClawEngine(options?: OpenClawBootstrapOptions): Promise<OpenClawEngineStatus> {
    return this.bootstrap.run(options);
  }

  /** Has to be called before work is sent to the gateway, and before that work is counted as active. */
  ensureOpenClawRunningForCowork(): Promise<OpenClawEngineStatus> {
    return this.bootstrap.ensureRunning();
  }

  repairOpenClawGatewayState(): Promise<OpenClawGatewayRepairResult> {
    if (this.repair.current) console.log('[OpenClawRepair] repair already in progress, joining existing request.');
    return this.repair.run(() =>
      repairGatewayState({
        manager: this.manager,
        adapter: this.adapter,
        bootstrap: this.bootstrap,
        waitForOpenClawConfigApply: context => this.configApply.wait(context),
      }),
    );
  }

  /** Stops the gateway and cancels planned restarts. */
  async dispose(): Promise<void> {
    this.configApply.dispose();
    await Promise.all([this.manager.dispose(), this.mcp.dispose()]);
  }

  private openMcpServers(): McpServers {
    const { app, bridge, mcpStore: store } = this.deps;
    const { environment, node } = this;
    return new McpServers({
      store,
      node,
      installRoot: path.join(app.paths.userData, 'openclaw', 'mcp-packages'),
      getToolEnv: () => environment.getNodeToolEnv(),
      shimEnv: {
        CRUBELAI_ELECTRON_PATH: environment.getElectronNodeRuntimePath(),
        ...(app.packaged && { CRUBELAI_NPM_BIN_DIR: node.npmBinDir }),
      },
      resolveBuiltIn: () =>
        this.deps.computerUse.resolveServer({
          askUserCallbackUrl: this.mcp.getAskUserCallbackUrl(),
          bridgeSecret: this.mcp.getBridgeSecret(),
          findNode: async () =>
            (app.packaged ? null : await node.findSystemNodePath()) ?? environment.getElectronNodeRuntimePath(),
        }),
      publishChange: () => bridge.publish(mcp.onChanged),
      syncOpenClawConfig: options => this.syncOpenClawConfig(options),
    });
  }

  private getConfigSync(): OpenClawConfigSync {
    if (!this.configSync) throw new Error('The engine has no writer of its configuration yet.');
    return this.configSync;
  }

  private forwardOpenClawStatus(status: OpenClawEngineStatus): void {
    this.deps.bridge.publish(engine.onProgress, status);
    if (status.phase === OpenClawEnginePhase.Running) this.environment.verifyOnce();
  }
}

import type { ResolvedMcpServer } from '@main/mcp';
import type { OpenClawEngineStatus } from '@shared/openclawEngine/records';
import type { GatewayClientLike } from '@shared/runtime';
import type { OpenClawConfigImpact } from './apply/configImpact';
import type { SystemProxy } from './environment/systemProxy';
import type { RuntimeExtensions } from './installation/extensions';

export interface OpenClawConfigSyncResult {
  ok: boolean;
  /** The file or the managed session store changed. */
  changed: boolean;
  bindingsChanged?: boolean;
  restartImpact?: OpenClawConfigImpact;
  error?: string;
}

/** The writer of `openclaw.json`, as the engine uses it. */
export interface OpenClawConfigSync {
  /** Brings the runtime's files up to date with the application's state. */
  sync(): OpenClawConfigSyncResult;
  /** Every secret that the file may name by a placeholder: variable name to plain value. */
  collectSecretEnvVars(): Record<string, string>;
  /** Writes an `IDENTITY.md` for the main agent if it has none. */
  ensureDefaultIdentity(): void;
}

/** What the writer learns from the engine; the rest of its inputs is wired where it is made. */
export interface ConfigSyncInputs {
  engineManager: {
    getBaseDir(): string;
    getStateDir(): string;
    getConfigPath(): string;
    getDesiredVersion(): string;
    getGatewayToken(): string | null;
    getStatus(): OpenClawEngineStatus;
  };
  /** Which plug-ins the installed runtime can load, and from where. */
  extensions: Pick<
    RuntimeExtensions,
    | 'hasBundledOpenClawExtension'
    | 'hasRuntimeBundledOpenClawExtension'
    | 'resolveOpenClawExtensionPluginId'
    | 'findBundledExtensionsDir'
    | 'findThirdPartyExtensionsDir'
  >;
  systemProxy: Pick<SystemProxy, 'isSystemProxyEnabled' | 'getActiveSystemProxyUrl'>;
  /** Directories that may hold an installed runtime, the best first. */
  runtimeRoots: string[];
  getResolvedMcpServers(): ResolvedMcpServer[];
  getAskUserCallbackUrl(): string | null;
  getMediaCallbackUrl(): string | null;
  getMcpBridgeSecret(): string;
}

/** A request client of the running gateway. */
export type GatewayRpcClient = Pick<GatewayClientLike, 'request'>;

/** The link to the gateway. It comes after the engine, so it is attached. */
export interface RuntimeAdapter {
  /** Must not wait for a configuration apply: an apply waits for it. */
  ensureGatewayRpcClient(): Promise<GatewayRpcClient | null>;
  disconnectGatewayClient(): void | Promise<void>;
  /** Sessions whose turn is starting or running. */
  getActiveSessionIds(): string[];
}

export interface OpenClawConfigApplyOptions {
  /** Names the cause in every log line. */
  reason: string;
  /** Restarts a running gateway even when nothing changed. */
  restartGatewayIfRunning?: boolean;
  /** `restart` restarts it when the written configuration changed. */
  expectedImpact?: OpenClawConfigImpact;
  /** Restarts even under a running turn: the restart has waited for it as long as it may. */
  ignoreActiveWork?: boolean;
}

export interface OpenClawConfigApplyResult {
  success: boolean;
  changed: boolean;
  status?: OpenClawEngineStatus;
  error?: string;
}

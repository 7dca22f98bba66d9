import type { ResolvedMcpServer } from '@main/mcp';
import type { OpenClawEngineStatus } from '@shared/openclawEngine/records';
import type { GatewayClientLike } from '@shared/runtime';
import type { OpenClawConfigImpact } from './apply/configImpact';
import type { SystemProxy } from './environment/systemProxy';
import type { RuntimeExtensions } from './installation/extensions';

export type { Engine } from './engine';

export interface OpenClawConfigSyncResult {
  ok: boolean;
  /** Whether the file or the stored sessions have changed. */
  changed: boolean;
  bindingsChanged?: boolean;
  restartImpact?: OpenClawConfigImpact;
  error?: string;
}

/** The parts of the writer of `openclaw.json` that the engine uses. */
export interface OpenClawConfigSync {
  /** Updates the runtime's files. */
  sync(): OpenClawConfigSyncResult;
  /** Returns all secrets for placeholders in the file, by variable name. */
  collectSecretEnvVars(): Record<string, string>;
  /** Writes an `IDENTITY.md` for the main agent if it has none. */
  ensureDefaultIdentity(): void;
}

/** The inputs of the writer that come from the engine. */
export interface ConfigSyncInputs {
  engineManager: {
    getBaseDir(): string;
    getStateDir(): string;
    getConfigPath(): string;
    getDesiredVersion(): string;
    getGatewayToken(): string | null;
    getStatus(): OpenClawEngineStatus;
  };
  /** Finds the plug-ins that the installed runtime can load. */
  extensions: Pick<
    RuntimeExtensions,
    | 'hasBundledOpenClawExtension'
    | 'hasRuntimeBundledOpenClawExtension'
    | 'resolveOpenClawExtensionPluginId'
    | 'findBundledExtensionsDir'
    | 'findThirdPartyExtensionsDir'
  >;
  systemProxy: Pick<SystemProxy, 'isSystemProxyEnabled' | 'getActiveSystemProxyUrl'>;
  /** Possible directories of the runtime, best first. */
  runtimeRoots: string[];
  getResolvedMcpServers(): ResolvedMcpServer[];
  getAskUserCallbackUrl(): string | null;
  getMediaCallbackUrl(): string | null;
  getMcpBridgeSecret(): string;
}

/** Sends requests to the running gateway. */
export type GatewayRpcClient = Pick<GatewayClientLike, 'request'>;

/** The client of the gateway. Attached after the engine has been created. */
export interface RuntimeAdapter {
  /** Must not wait for pending changes of the configuration, because they wait for this. */
  ensureGatewayRpcClient(): Promise<GatewayRpcClient | null>;
  disconnectGatewayClient(): void | Promise<void>;
  /** Sessions whose turn is starting or running. */
  getActiveSessionIds(): string[];
}

export interface OpenClawConfigApplyOptions {
  /** The cause, shown in the log. */
  reason: string;
  /** Restart the gateway even if nothing has changed. */
  restartGatewayIfRunning?: boolean;
  /** With `restart`, restart the gateway if the configuration has changed. */
  expectedImpact?: OpenClawConfigImpact;
  /** Restart even during a turn, after the longest possible wait. */
  ignoreActiveWork?: boolean;
}

export interface OpenClawConfigApplyResult {
  success: boolean;
  changed: boolean;
  status?: OpenClawEngineStatus;
  error?: string;
}

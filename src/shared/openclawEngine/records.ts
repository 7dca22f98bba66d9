import type { ValueOf } from '../valueOf';

export const OpenClawEnginePhase = {
  NotInstalled: 'not_installed',
  Installing: 'installing',
  /** Installed. The gateway is not running. */
  Ready: 'ready',
  Starting: 'starting',
  Running: 'running',
  Error: 'error',
} as const;
export type OpenClawEnginePhase = ValueOf<typeof OpenClawEnginePhase>;

export interface OpenClawEngineStatus {
  phase: OpenClawEnginePhase;
  version: string | null;
  progressPercent?: number;
  /** At most 500 characters; absent rather than empty. */
  message?: string;
  canRetry: boolean;
  /** Only while the gateway is starting or running. */
  gatewayPort: number | null;
  gatewayHttpUrl: string | null;
}

/** Why the gateway's state can't be repaired right now. A later attempt may work. */
export const OpenClawGatewayRepairErrorCode = { Busy: 'busy', ConfigApplyPending: 'config_apply_pending' } as const;
export type OpenClawGatewayRepairErrorCode = ValueOf<typeof OpenClawGatewayRepairErrorCode>;

export interface OpenClawGatewayRepairResult {
  success: boolean;
  status: OpenClawEngineStatus;
  originalPath?: string;
  backupPath?: string;
  error?: string;
  errorCode?: OpenClawGatewayRepairErrorCode;
  recoverable?: boolean;
}

export const OpenClawEngineErrorCode = { RuntimeEntryMissing: 'runtime_entry_missing' } as const;
export type OpenClawEngineErrorCode = ValueOf<typeof OpenClawEngineErrorCode>;

/** Error messages contain it after "gatewayFailureKind=", where `classifyErrorKey` looks for it. */
export const OpenClawGatewayFailureKind = { HeapOutOfMemory: 'heap_out_of_memory' } as const;
export type OpenClawGatewayFailureKind = ValueOf<typeof OpenClawGatewayFailureKind>;

/** The code of a refused prompt while the runtime is not running. The answer then includes the engine's status. */
export const ENGINE_NOT_READY_CODE = 'ENGINE_NOT_READY';

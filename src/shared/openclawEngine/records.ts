import type { ValueOf } from '../valueOf';

export const OpenClawEnginePhase = {
  NotInstalled: 'not_installed',
  Installing: 'installing',
  /** Installed, gateway not running. */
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
  /** Set only while the gateway starts or runs. */
  gatewayPort: number | null;
  gatewayHttpUrl: string | null;
}

/** Why a repair of the gateway's state was refused. Both may be tried again later. */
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

/** Follows "gatewayFailureKind=" in failure messages; the error classification recognises it there. */
export const OpenClawGatewayFailureKind = { HeapOutOfMemory: 'heap_out_of_memory' } as const;
export type OpenClawGatewayFailureKind = ValueOf<typeof OpenClawGatewayFailureKind>;

/** A chat request refused because the runtime is not running carries this code and the engine's status. */
export const ENGINE_NOT_READY_CODE = 'ENGINE_NOT_READY';

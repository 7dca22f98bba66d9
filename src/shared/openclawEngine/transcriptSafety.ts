import type { ValueOf } from '../valueOf';

/** Sizes of a session's active transcript file in the runtime. */
export const OpenClawTranscriptSafetyLimit = {
  /** The runtime compacts from here on; a run still proceeds. */
  SoftBytes: 32 * 1024 * 1024,
  /** A run is refused before the runtime loads the file. */
  HardBytes: 64 * 1024 * 1024,
  /** The soft limit as the runtime's configuration holds it. */
  SoftConfigValue: '32mb',
} as const;

export const OpenClawTranscriptSafetyStatus = {
  Safe: 'safe',
  CompactionRequired: 'compaction_required',
  Blocked: 'blocked',
  /** The transcript could not be inspected. */
  Unknown: 'unknown',
} as const;
export type OpenClawTranscriptSafetyStatus = ValueOf<typeof OpenClawTranscriptSafetyStatus>;

/** Leads the error that refuses a run; the error classification recognises it. */
export const OpenClawTranscriptSafetyErrorCode = {
  ActiveTranscriptOversized: 'OPENCLAW_ACTIVE_TRANSCRIPT_OVERSIZED',
} as const;

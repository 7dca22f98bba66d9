import type { ValueOf } from '../valueOf';

/** Limits for the transcript file of a session. */
export const OpenClawTranscriptSafetyLimit = {
  /** Larger files are compacted, but runs still start. */
  SoftBytes: 32 * 1024 * 1024,
  /** Larger files aren't loaded, so no run starts. */
  HardBytes: 64 * 1024 * 1024,
  /** The soft limit in the notation of `openclaw.json`. */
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

/** Starts the error message of a refused run, where `classifyErrorKey` looks for it. */
export const OpenClawTranscriptSafetyErrorCode = {
  ActiveTranscriptOversized: 'OPENCLAW_ACTIVE_TRANSCRIPT_OVERSIZED',
} as const;

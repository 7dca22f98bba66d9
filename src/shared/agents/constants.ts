import type { ValueOf } from '../valueOf';

export const AgentId = { Main: 'main' } as const;

/** The name that earlier versions stored for the default agent. */
export const LegacyAgentName = { Main: 'main' } as const;

export const DefaultAgentProfile = { Name: 'Kelvra Vorlo Code' } as const;

/** Outcome of removing an outdated identity block from an agent's `AGENTS.md`. */
export const AgentLegacyIdentityCleanupStatus = {
  Cleaned: 'cleaned',
  Skipped: 'skipped',
  Failed: 'failed',
} as const;
export type AgentLegacyIdentityCleanupStatus = ValueOf<typeof AgentLegacyIdentityCleanupStatus>;

export const AgentLegacyIdentityCleanupSkipReason = {
  NoAgentsMd: 'no-agents-md',
  NoLegacyBlock: 'no-legacy-block',
  LowConfidence: 'low-confidence',
} as const;
export type AgentLegacyIdentityCleanupSkipReason = ValueOf<typeof AgentLegacyIdentityCleanupSkipReason>;

export type AgentLegacyIdentityCleanupResult =
  | { status: 'cleaned'; backupPath: string; removedChars: number }
  | { status: 'skipped'; reason: AgentLegacyIdentityCleanupSkipReason }
  | { status: 'failed'; error: string };

/** A note that may be moved to the lasting memory, with the reasons for it. */
export interface DreamingMemoryEntry {
  key: string;
  snippet: string;
  /** Position in a memory file. */
  path: string;
  startLine: number;
  endLine: number;
  totalSignalCount: number;
  /** How many searches returned it. */
  recallCount: number;
  /** On how many more days it was noted. */
  dailyCount: number;
  /** How many notes contain it. */
  groundedCount: number;
  /** How many sweeps considered it. */
  phaseHitCount: number;
  lastRecalledAt?: string;
  promotedAt?: string;
}

export interface DreamingPhase {
  enabled: boolean;
  cron?: string;
  nextRunAtMs?: number;
}

/** State of the memory sweeps, which run while nobody works with the agent. */
export interface DreamingStatus {
  enabled: boolean;
  /** IANA time zone of the schedule. */
  timezone: string;
  shortTermCount: number;
  groundedSignalCount: number;
  totalSignalCount: number;
  promotedToday: number;
  promotedTotal: number;
  shortTermEntries: DreamingMemoryEntry[];
  promotedEntries: DreamingMemoryEntry[];
  phases: Record<'light' | 'deep' | 'rem', DreamingPhase>;
}

export interface DreamDiary {
  /** Markdown, its entries between `DIARY_START` and `DIARY_END`. */
  content: string;
}

export const DIARY_START = '<!-- dreams:start -->';
export const DIARY_END = '<!-- dreams:end -->';

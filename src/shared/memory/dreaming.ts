/** A note of the day that may come to last, with what speaks for it. */
export interface DreamingMemoryEntry {
  key: string;
  snippet: string;
  /** The memory file that it stands in, and where. */
  path: string;
  startLine: number;
  endLine: number;
  totalSignalCount: number;
  /** Searches that found it. */
  recallCount: number;
  /** Further days on which it was noted. */
  dailyCount: number;
  /** Notes that hold it. */
  groundedCount: number;
  /** Sweeps that weighed it. */
  phaseHitCount: number;
  lastRecalledAt?: string;
  promotedAt?: string;
}

export interface DreamingPhase {
  enabled: boolean;
  cron?: string;
  nextRunAtMs?: number;
}

/** How the agent's memory settles while nobody works with it. */
export interface DreamingStatus {
  enabled: boolean;
  /** IANA name of the zone in which the schedule counts. */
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

const RECENTLY_CLOSED_RUN_ID_TTL_MS = 600_000;
const RECENTLY_CLOSED_RUN_ID_LIMIT = 1_000;

export interface RecentlyClosedRunInfo {
  expiresAt: number;
  sessionId?: string;
  sessionKey?: string;
  /** The runtime may retry the run once under the same id. */
  allowRetryReopen?: boolean;
}

/** Remembers runs whose turn has ended, so that late events do not open a new turn. */
export class ClosedRuns {
  private readonly closed = new Map<string, RecentlyClosedRunInfo>();
  /** Runs that reported an error. They are never reopened. */
  private readonly terminated = new Set<string>();

  rememberRecentlyClosedRunId(runId: string, info: Omit<RecentlyClosedRunInfo, 'expiresAt'>): void {
    const id = runId.trim();
    if (!id) return;
    const now = performance.now();
    this.closed.set(id, { ...info, expiresAt: now + RECENTLY_CLOSED_RUN_ID_TTL_MS });
    for (const [old, { expiresAt }] of this.closed) if (expiresAt <= now) this.closed.delete(old);
    if (this.closed.size > RECENTLY_CLOSED_RUN_ID_LIMIT) this.closed.delete([...this.closed.keys()][0]!);
  }

  getRecentlyClosedRunInfo(runId: string): RecentlyClosedRunInfo | null {
    const id = runId.trim();
    const info = this.closed.get(id);
    if (!info) return null;
    if (info.expiresAt > performance.now()) return info;
    this.closed.delete(id);
    return null;
  }

  isRecentlyClosedRunId(runId: string): boolean {
    return this.getRecentlyClosedRunInfo(runId) !== null;
  }

  reopen(runId: string): void {
    this.closed.delete(runId.trim());
  }

  markTerminated(runId: string): void {
    this.terminated.add(runId);
    if (this.terminated.size > RECENTLY_CLOSED_RUN_ID_LIMIT) this.terminated.delete([...this.terminated][0]!);
  }

  isTerminated(runId: string): boolean {
    return this.terminated.has(runId);
  }

  clear(): void {
    this.closed.clear();
  }
}

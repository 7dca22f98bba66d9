/*
 * Keeps the context usage figures in the store fresh while limiting how often the runtime is
 * asked. Scheduled refreshes wait on a timer and then go through refreshContextUsage, which checks
 * the limits of the session and either joins a running request or starts one. New figures end in
 * handleContextUsageUpdate, which also decides whether a compaction is to be told. The maps are
 * shared by all sessions and keep their entries across calls.
 */
import { CoworkContextUsageRefreshMode, CoworkContextUsageSource } from '@shared/cowork/enums';
import type { CoworkContextUsage } from '@shared/cowork/records';
import { store } from '@window/state/store';
import { coworkBridge } from '../bridge';
import { coworkActions, coworkState } from '../sessionState';

const CONTEXT_USAGE_REFRESH_DELAY_MS = 800;
/** The runtime updates its figures only some time after a run has ended. */
const FINAL_CONTEXT_USAGE_REFRESH_DELAYS_MS = [800, 2_500, 6_000, 12_000];
const CONTEXT_USAGE_AUTO_SUPPRESSION_MS = 5 * 60_000;
const CONTEXT_USAGE_REFRESH_BACKOFF_MS = 30_000;

const { Auto, Manual, PostRun } = CoworkContextUsageRefreshMode;

const timers = new Map<string, ReturnType<typeof setTimeout>>();
const inFlight = new Map<string, Promise<CoworkContextUsage | null>>();
/**
 * Holds a time on the performance.now() clock until which Auto refreshes are skipped. The times in
 * backoffUntil stop PostRun refreshes too; Manual ones pass both.
 */
const autoSuppressedUntil = new Map<string, number>();
const backoffUntil = new Map<string, number>();

interface RefreshOptions {
  /** Marks a compaction that the answer already shows, so no notice repeats it. */
  notifyCompaction?: boolean;
  mode?: CoworkContextUsageRefreshMode;
}

export function scheduleContextUsageRefresh(
  sessionId: string,
  notifyCompaction: boolean,
  delayMs = CONTEXT_USAGE_REFRESH_DELAY_MS,
  mode: CoworkContextUsageRefreshMode = Auto,
): void {
  if (isWithin(backoffUntil, sessionId)) return;
  // Delay and mode belong to the key so that the four final refreshes of a session can wait side
  // by side. A call equal in all three replaces the waiting timer, and its notifyCompaction
  // counts.
  const key = `${sessionId}:${delayMs}:${mode}`;
  clearTimeout(timers.get(key));
  const refresh = () => {
    timers.delete(key);
    void refreshContextUsage(sessionId, { notifyCompaction, mode });
  };
  timers.set(key, setTimeout(refresh, delayMs));
}

export function scheduleFinalContextUsageRefresh(sessionId: string, notifyCompaction: boolean): void {
  for (const delayMs of FINAL_CONTEXT_USAGE_REFRESH_DELAYS_MS) {
    scheduleContextUsageRefresh(sessionId, notifyCompaction, delayMs, PostRun);
  }
}

/** At most one request per session runs at a time; calls made meanwhile share its answer. */
export async function refreshContextUsage(
  sessionId: string,
  { notifyCompaction = false, mode = Manual }: RefreshOptions = {},
): Promise<CoworkContextUsage | null> {
  // Comes before the backoff check, so the end of a run lifts the suppression even when this
  // refresh is then refused.
  if (mode === PostRun) autoSuppressedUntil.delete(sessionId);
  if (mode !== Manual && isWithin(backoffUntil, sessionId)) return null;
  if (mode === Auto && isWithin(autoSuppressedUntil, sessionId)) {
    console.debug(`[CoworkService] automatic context usage refresh skipped for session ${sessionId}.`);
    return null;
  }

  const running = inFlight.get(sessionId);
  if (running) {
    const usage = await running;
    if (usage && notifyCompaction) handleContextUsageUpdate(usage, true);
    return usage;
  }
  const request = requestUsage(sessionId, notifyCompaction, mode);
  inFlight.set(sessionId, request);
  try {
    return await request;
  } finally {
    // After forgetContextUsageRefreshes a newer request may stand under this id; deleting without
    // the comparison would drop that one.
    if (inFlight.get(sessionId) === request) inFlight.delete(sessionId);
  }
}

async function requestUsage(
  sessionId: string,
  notifyCompaction: boolean,
  mode: CoworkContextUsageRefreshMode,
): Promise<CoworkContextUsage | null> {
  const { getContextUsage } = coworkBridge();
  if (!getContextUsage) return null;
  try {
    const answer = await getContextUsage(sessionId);
    if (answer?.success && answer.usage) {
      backoffUntil.delete(sessionId);
      autoSuppressedUntil.delete(sessionId);
      handleContextUsageUpdate(answer.usage, notifyCompaction);
      return answer.usage;
    }
    // A runtime without figures has not failed, so no backoff is set. Only an Auto refresh
    // suppresses the ones after it.
    if (answer?.success && answer.source === CoworkContextUsageSource.Unavailable) {
      if (mode === Auto) suppressAutomaticRefreshes(sessionId);
      return null;
    }
  } catch (error) {
    console.warn('[CoworkService] context usage refresh failed:', error);
  }
  // Reached by a failed answer, by an exception and by a success that has neither figures nor the
  // unavailable source.
  suppressAutomaticRefreshes(sessionId);
  backoffUntil.set(sessionId, performance.now() + CONTEXT_USAGE_REFRESH_BACKOFF_MS);
  return null;
}

/** The first figures of a session never trigger a notice: its last compaction may be long past. */
export function handleContextUsageUpdate(usage: CoworkContextUsage, notifyCompaction: boolean): void {
  const { sessionId, compactionCount = 0 } = usage;
  // Must be read before the dispatch below: afterwards the previous count would equal the new one
  // and no increase would show.
  const { contextUsageBySessionId, notifiedCompactionBySessionId } = coworkState();
  const previousCount = contextUsageBySessionId[sessionId]?.compactionCount;
  const notifiedCount = notifiedCompactionBySessionId[sessionId] ?? 0;
  store.dispatch(coworkActions.setContextUsage(usage));
  if (!notifyCompaction || previousCount === undefined) return;
  // Going from 3 to 4 marks 4. Should the figures fall back to 3 and return to 4, the count
  // exceeds the previous one but not the notified one, so nothing is told twice.
  if (compactionCount > previousCount && compactionCount > notifiedCount) {
    store.dispatch(coworkActions.markCompactionNotified({ sessionId, compactionCount }));
  }
}

export function forgetContextUsageRefreshes(): void {
  // The timers are cancelled first, because clearing the map loses their handles and they would
  // still fire.
  for (const timer of timers.values()) clearTimeout(timer);
  for (const memory of [timers, inFlight, autoSuppressedUntil, backoffUntil]) memory.clear();
}

const isWithin = (until: Map<string, number>, sessionId: string) => (until.get(sessionId) ?? 0) > performance.now();

function suppressAutomaticRefreshes(sessionId: string): void {
  autoSuppressedUntil.set(sessionId, performance.now() + CONTEXT_USAGE_AUTO_SUPPRESSION_MS);
}

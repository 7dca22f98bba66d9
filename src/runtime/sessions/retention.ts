import { parseCronSessionKey } from '@shared/cowork/sessionKeys';
import type { OpenClawConfig, SessionEntry } from '@shared/runtime';
import { readDuration } from '../config/duration';

/** Every write of the session store takes longer the more sessions it has. */
const MAX_SESSIONS_OF_JOB = 200;
const DAY_MS = 24 * 60 * 60_000;

export interface Outdated {
  /** Runs of jobs. Their conversations stay readable as long as the log knows them. */
  runs: string[];
  /** All others. Nobody has used them for so long that they go for good. */
  others: string[];
}

/** Returns the keys of sessions whose time is over, and of runs that a job has too many of. */
export function outdatedSessions(
  sessions: Iterable<[key: string, entry: SessionEntry]>,
  { cron, session }: Pick<OpenClawConfig, 'cron' | 'session'>,
  now: number,
): Outdated {
  const all = [...sessions];
  const today = isPlausible(now, all) ? now : Number.NEGATIVE_INFINITY;
  const oldestRun = today - (readDuration(cron?.sessionRetention) ?? Number.POSITIVE_INFINITY);
  const oldestOther = today - (readDuration(session?.maintenance?.pruneAfter) ?? Number.POSITIVE_INFINITY);
  const others: string[] = [];
  const byJob = new Map<string, [key: string, updatedAt: number][]>();
  for (const [key, { updatedAt }] of all) {
    const job = parseCronSessionKey(key)?.cacheKey;
    if (job) byJob.set(job, [...(byJob.get(job) ?? []), [key, updatedAt]]);
    else if (updatedAt < oldestOther) others.push(key);
  }
  const runs = [...byJob.values()].flatMap(ofJob =>
    ofJob
      .sort(([, a], [, b]) => b - a)
      .filter(([, updatedAt], index) => index >= MAX_SESSIONS_OF_JOB || updatedAt < oldestRun)
      .map(([key]) => key),
  );
  return { runs, others };
}

/**
 * While the clock is years ahead by mistake, every conversation looks outdated. But then none was used in the days
 * before today.
 */
const isPlausible = (now: number, sessions: readonly [key: string, entry: SessionEntry][]) =>
  sessions.some(([, { updatedAt }]) => updatedAt <= now - DAY_MS && updatedAt >= now - 30 * DAY_MS);

import { parseCronSessionKey } from '@shared/cowork/sessionKeys';
import type { SessionEntry } from '@shared/runtime';

/** Every write of the session store takes longer the more sessions it has. */
const MAX_SESSIONS_OF_JOB = 200;
const UNITS_MS: Readonly<Record<string, number>> = { m: 60_000, h: 3_600_000, d: 86_400_000 };

/** Returns the keys of runs whose sessions can be put away: the old ones, and what a job has too many of. */
export function outdatedRuns(
  sessions: Iterable<[key: string, entry: SessionEntry]>,
  retention: unknown,
  now: number,
): string[] {
  const [, amount, unit = ''] = /^(\d+)([mhd])$/.exec(String(retention)) ?? [];
  const oldest = amount ? now - Number(amount) * UNITS_MS[unit]! : Number.NEGATIVE_INFINITY;
  const byJob = new Map<string, [key: string, updatedAt: number][]>();
  for (const [key, { updatedAt }] of sessions) {
    const job = parseCronSessionKey(key)?.cacheKey;
    if (job) byJob.set(job, [...(byJob.get(job) ?? []), [key, updatedAt]]);
  }
  return [...byJob.values()].flatMap(runs =>
    runs
      .sort(([, a], [, b]) => b - a)
      .filter(([, updatedAt], index) => index >= MAX_SESSIONS_OF_JOB || updatedAt < oldest)
      .map(([key]) => key),
  );
}

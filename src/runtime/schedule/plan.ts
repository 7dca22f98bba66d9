import type { CronJob, CronJobState } from '@shared/runtime';
import { nextRunOf } from './moments';

/** A crashed gateway may need this long to come back. */
const LATE_MS = 2 * 60_000;
const DAY_MS = 24 * 60 * 60_000;

type Planned = Pick<CronJob, 'enabled' | 'schedule' | 'createdAtMs' | 'state'>;

/** Returns the next moment that is not settled yet. */
export function planNext({ enabled, schedule, createdAtMs, state }: Planned, now: number): number | null {
  if (!enabled) return null;
  const { settledUntilMs = 0 } = state;
  // The clock was set back since. A day or more means that it was wrong before.
  const after = settledUntilMs > now && settledUntilMs <= now + DAY_MS ? settledUntilMs : now;
  return nextRunOf(schedule, createdAtMs, after);
}

/** Counts every moment until now as done, also if the clock is set back. */
export function settled(job: Planned, now: number): CronJobState {
  const state = { ...job.state, settledUntilMs: now };
  return { settledUntilMs: now, nextRunAtMs: planNext({ ...job, state }, now) };
}

/** Goes on to the next moment. If the clock was wrong, those passed over may still come. */
export const passedOver = (job: Planned, now: number): CronJobState => ({ nextRunAtMs: planNext(job, now) });

export interface Due {
  /** A moment has come too late to count. */
  missed: boolean;
  /** A moment has come just now. */
  onTime: boolean;
}

/** Returns undefined while no moment has come. */
export function dueNow({ schedule, createdAtMs, state }: Planned, now: number): Due | undefined {
  const { nextRunAtMs } = state;
  if (typeof nextRunAtMs !== 'number' || nextRunAtMs > now) return undefined;
  const missed = nextRunAtMs < now - LATE_MS;
  const latest = missed ? nextRunOf(schedule, createdAtMs, now - LATE_MS - 1) : nextRunAtMs;
  return { missed, onTime: latest !== null && latest <= now };
}

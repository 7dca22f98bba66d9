import { setTimeout as sleep } from 'node:timers/promises';
import { log } from '../log';
import { ModelFailure } from './failure';

const FIRST_PAUSE_MS = Number(process.env.OPENCLAW_RETRY_PAUSE_MS) || 1_000;
const PAUSES_MS = [1, 2, 4, 8, 16].map(factor => factor * FIRST_PAUSE_MS);

/** Repeats calls that failed for a temporary reason. A stop ends the wait. */
export async function withRetries<Result>(stopped: AbortSignal, attempt: () => Promise<Result>): Promise<Result> {
  for (const pause of PAUSES_MS) {
    try {
      return await attempt();
    } catch (error) {
      if (!(error instanceof ModelFailure) || !error.retried) throw error;
      const ms = error.detail.retryAfterMs ?? pause * (0.75 + Math.random() / 2);
      log('model', `${error.reason}: trying again in ${Math.round(ms)} ms`);
      await sleep(ms, undefined, { signal: stopped });
    }
  }
  return attempt();
}

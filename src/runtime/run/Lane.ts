import { FailoverReason } from '@shared/runtime';
import type { ModelFailure } from '../models/failure';
import { aborted } from './aborted';

/**
 * The requests to models of a run and its helpers. They go side by side until a provider finds that too much; from then
 * on one after another, since trying again alone would lose against those that are still answered.
 */
export class Lane {
  private narrow = false;
  private readonly calls = new Set<Promise<unknown>>();

  async through<Result>(stopped: AbortSignal, call: () => Promise<Result>): Promise<Result> {
    while (this.narrow && this.calls.size > 0) {
      await Promise.race([...this.calls, aborted(stopped)]);
      stopped.throwIfAborted();
    }
    const answer = call();
    const over = answer.catch(() => {});
    this.calls.add(over);
    try {
      return await answer;
    } catch (error) {
      if ((error as Partial<ModelFailure>).reason === FailoverReason.RateLimit) this.narrow = true;
      throw error;
    } finally {
      this.calls.delete(over);
    }
  }
}

import { FailoverReason } from '@shared/runtime';
import type { ModelFailure } from '../models/failure';
import { aborted } from './aborted';

/**
 * Schedules the model requests of a run and its helpers. They run in parallel until the provider complains. From then
 * on they run one by one, because a retry would fail again beside the others.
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

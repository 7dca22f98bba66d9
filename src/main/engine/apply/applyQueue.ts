import { errorText } from '@shared/errorText';
import type { OpenClawConfigApplyOptions, OpenClawConfigApplyResult } from '../types';

const FAILED = 'OpenClaw config sync failed.';

type Apply = (options: OpenClawConfigApplyOptions) => Promise<OpenClawConfigApplyResult>;

/** The apply queued last. It runs after all others, so waiting for it waits for all of them. */
interface Barrier {
  reason: string;
  restartRequired: boolean;
  /** Gives what went wrong, if anything. Never fails. */
  outcome: Promise<string | null>;
}

/** Runs one apply at a time, in the order of the calls. A failed one does not keep the next from running. */
export class ApplyQueue {
  private tail: Promise<unknown> = Promise.resolve();
  private barrier: Barrier | null = null;

  constructor(private readonly apply: Apply) {}

  async run(options: OpenClawConfigApplyOptions): Promise<OpenClawConfigApplyResult> {
    const result = this.tail
      .then(() => this.apply(options))
      .catch((error): OpenClawConfigApplyResult => {
        console.error(`[OpenClaw] config apply failed (reason: ${options.reason}):`, error);
        return { success: false, changed: false, error: errorText(error, FAILED) };
      });
    this.tail = result;
    const barrier: Barrier = {
      reason: options.reason,
      restartRequired: Boolean(options.restartGatewayIfRunning) || options.expectedImpact === 'restart',
      outcome: result.then(({ success, error }) => (success ? null : error || FAILED)),
    };
    this.barrier = barrier;
    await result;
    if (this.barrier === barrier) this.barrier = null;
    return result;
  }

  /** Gives the failure of the changes queued so far, or null. */
  async wait(context: string): Promise<string | null> {
    const { barrier } = this;
    if (!barrier) return null;
    console.log(
      `[OpenClawConfigApply] waiting for pending config sync before proceeding. Context ${context}. ` +
        `Reason ${barrier.reason}. Restart required ${barrier.restartRequired}.`,
    );
    return barrier.outcome;
  }
}

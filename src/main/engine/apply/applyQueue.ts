import { errorText } from '@shared/errorText';
import type { OpenClawConfigApplyOptions, OpenClawConfigApplyResult } from '../types';

const FAILED = 'OpenClaw config sync failed.';

type Apply = (options: OpenClawConfigApplyOptions) => Promise<OpenClawConfigApplyResult>;

/** The last apply in the queue. Waiting for it means waiting for all. */
interface Barrier {
  reason: string;
  restartRequired: boolean;
  /** The error message, or null. Never rejects. */
  outcome: Promise<string | null>;
}

/** Applies changes one after another. A failure does not stop the next one. */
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

  /** Waits until nothing is queued, because the next change may restart the gateway. Returns the last error, or null. */
  async wait(context: string): Promise<string | null> {
    let waitedFor: Barrier | null = null;
    let failure: string | null = null;
    while (this.barrier && this.barrier !== waitedFor) {
      waitedFor = this.barrier;
      console.log(
        `[OpenClawConfigApply] waiting for pending config sync before proceeding. Context ${context}. ` +
          `Reason ${waitedFor.reason}. Restart required ${waitedFor.restartRequired}.`,
      );
      failure = await waitedFor.outcome;
    }
    return failure;
  }
}

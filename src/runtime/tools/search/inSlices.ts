import { setImmediate as nextTurn } from 'node:timers/promises';
import { createContext, Script } from 'node:vm';

const SLICE_MS = 10;
/** A single step that takes longer is a pattern that tries every way to match. */
const STUCK_MS = 500;

const step = new Script('run()');

/** Whether a step hung. Whatever it was in the middle of cannot be gone on with. */
export const hasHung = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ERR_SCRIPT_EXECUTION_TIMEOUT';

/**
 * Goes through synchronous work in short slices, so that the rest of the program never waits for it. True when it was
 * finished, false when the time was up; fails when one step hangs.
 */
export async function inSlices(work: Iterator<unknown>, limitMs: number, stopped: AbortSignal): Promise<boolean> {
  let done = false;
  const run = () => {
    const until = performance.now() + SLICE_MS;
    while (!done && performance.now() < until) done = work.next().done === true;
  };
  // Only code that runs this way can be interrupted from outside.
  const context = createContext({ run });
  const end = performance.now() + limitMs;
  while (!done) {
    stopped.throwIfAborted();
    if (performance.now() > end) return false;
    step.runInContext(context, { timeout: STUCK_MS });
    await nextTurn();
  }
  return true;
}

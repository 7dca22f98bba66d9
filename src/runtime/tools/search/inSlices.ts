import { setImmediate as nextTurn } from 'node:timers/promises';
import { createContext, Script } from 'node:vm';

const SLICE_MS = 10;
/** If a single step takes longer, the pattern is backtracking endlessly. */
const STUCK_MS = 500;

const step = new Script('run()');

/** Whether the error means that a step took too long. The interrupted search can't be continued. */
export const hasHung = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ERR_SCRIPT_EXECUTION_TIMEOUT';

/**
 * Runs synchronous work in short slices, so that it does not block the program. Returns false when the time is up.
 * Throws if a single step takes too long.
 */
export async function inSlices(work: Iterator<unknown>, limitMs: number, stopped: AbortSignal): Promise<boolean> {
  let done = false;
  const run = () => {
    const until = performance.now() + SLICE_MS;
    while (!done && performance.now() < until) done = work.next().done === true;
  };
  // Only code in a context of its own can be interrupted.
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

/** A key that is pressed meanwhile waits for half of that on average. */
const SLICE_MS = 4;

/**
 * For long work on the page's own thread: awaited at each step, it lets the browser hear the user and draw several times
 * within each frame, and costs nothing in between.
 */
export function createPause(): () => Promise<void> | undefined {
  let since = performance.now();
  return () => {
    if (performance.now() - since < SLICE_MS) return undefined;
    return whenIdle().then(() => {
      since = performance.now();
    });
  };
}

/** Behind everything else that waits, the next picture included. */
export const whenIdle = (): Promise<void> =>
  'scheduler' in window
    ? scheduler.postTask(() => undefined, { priority: 'background' })
    : new Promise(done => setTimeout(done));

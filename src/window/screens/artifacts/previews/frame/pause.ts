const SLICE_MS = 16;

/**
 * For long work on the page's own thread: awaited at each step, it lets the browser draw and hear the user as often as
 * a frame lasts, and costs nothing in between.
 */
export function createPause(): () => Promise<void> | undefined {
  let since = performance.now();
  return () => {
    if (performance.now() - since < SLICE_MS) return undefined;
    return nextTask().then(() => {
      since = performance.now();
    });
  };
}

const nextTask = (): Promise<void> =>
  'scheduler' in window && 'yield' in scheduler ? scheduler.yield() : new Promise(done => setTimeout(done));

const LOOK_MS = 10_000;
const GAP_MS = 20_000;

/** Detects sleep by comparing timers, which pause, with the clock, which goes on. */
export function onWake(woke: () => void): void {
  let last = Date.now();
  setInterval(() => {
    const now = Date.now();
    if (now - last > LOOK_MS + GAP_MS) woke();
    last = now;
  }, LOOK_MS).unref();
}

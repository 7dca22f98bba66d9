const POSITION_LOOK_MS = 500;

/** Calls `changed` when the window's focus, size, visibility or position has changed. */
export function reportWindowState(changed: () => void): void {
  // Keeps the page open until the shell has decided what closing the window means.
  addEventListener('beforeunload', event => event.preventDefault());

  for (const name of ['focus', 'blur', 'resize']) addEventListener(name, changed);

  // There is no event for moves, so the position is polled. The first comparison also reports changes from before the
  // page was loaded.
  let position = '';
  let timer: ReturnType<typeof setInterval> | undefined;
  const look = () => {
    const now = `${screenX},${screenY}`;
    if (now !== position) changed();
    position = now;
  };
  const watchWhileVisible = () => {
    clearInterval(timer);
    if (document.visibilityState === 'visible') timer = setInterval(look, POSITION_LOOK_MS);
  };
  watchWhileVisible();
  document.addEventListener('visibilitychange', () => {
    watchWhileVisible();
    changed();
  });
}

import { FRAME_BINDING, FrameReport } from '../view/frameKeys';
import { cancelHistoryButtons, isBrowserCommand, isReload, stepInHistory } from './commands';
import { LATE_NOTICE_MS } from './focus';

// Built as a script of its own, which runs in every frame of our windows: the browser's shortcuts must not reach our
// window from there either.

const tell = (report: FrameReport) =>
  (globalThis as unknown as Record<string, (report: FrameReport) => void>)[FRAME_BINDING]?.(report);

const report = (steps: number) => tell(steps < 0 ? FrameReport.Back : FrameReport.Forward);

addEventListener(
  'keydown',
  event => {
    if (!event.isTrusted) return;
    const steps = stepInHistory(event);
    // The browser searches in the frame that has the focus.
    const isSearch = event.key.toLowerCase() === 'f';
    if (!steps && (isSearch || !isBrowserCommand(event))) return;
    event.preventDefault();
    if (steps) report(steps);
    else if (isReload(event)) tell(FrameReport.Reload);
  },
  { capture: true },
);
// Some pages only take the focus when the button is released.
for (const type of ['pointerdown', 'pointerup']) {
  addEventListener(type, event => event.isTrusted && tell(FrameReport.Pressed), { capture: true });
}
cancelHistoryButtons(report);

let pressedAt = Number.NEGATIVE_INFINITY;
let pressedField: HTMLElement | undefined;
const isJustPressed = () => performance.now() - pressedAt < LATE_NOTICE_MS;
addEventListener(
  'pointerdown',
  ({ isTrusted }) => {
    if (!isTrusted) return;
    pressedAt = performance.now();
    pressedField = undefined;
  },
  { capture: true },
);
addEventListener('focusin', ({ target }) => {
  if (isJustPressed() && target instanceof HTMLElement) pressedField = target;
});
// Our window takes the focus back if it hears late of the press, and then returns it to the frame, but not to the field.
addEventListener('focus', ({ target }) => {
  const isLost = target === window && document.activeElement === document.body;
  if (isLost && isJustPressed()) pressedField?.focus({ preventScroll: true });
});

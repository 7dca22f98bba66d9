import { FRAME_BINDING, FrameReport } from '../view/frameKeys';
import { cancelHistoryButtons, isBrowserCommand, isReload, stepInHistory } from './commands';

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

/*
 * Carries out what the page's own title bar asks for, on the window that the asking page belongs
 * to. The window is looked up at each request and may not be found; the actions then do nothing,
 * and the question about maximising gets false.
 */
import type { MainBridge } from '@main/bridge';
import { windowOf } from '@main/ground/windowOf';
import { theme, windowFrame } from '@shared/app/bridge';
import type { MenuItem, Shell, ShellWindow } from '@shell/types';

/** Handles the buttons of the title bar that the page draws. */
export function registerWindowRequests({ answerFrom }: MainBridge, shell: Shell) {
  answerFrom(windowFrame.minimize, page => windowOf(shell, page)?.minimise());
  answerFrom(windowFrame.toggleMaximize, page => {
    const window = windowOf(shell, page);
    // Reads the state at the moment of the click, so the same button maximises and restores.
    window?.maximise(!window.maximised);
  });
  answerFrom(windowFrame.close, page => windowOf(shell, page)?.close());
  answerFrom(windowFrame.isMaximized, page => windowOf(shell, page)?.maximised ?? false);
  answerFrom(windowFrame.showSystemMenu, (page, position) => {
    const window = windowOf(shell, page);
    if (process.platform !== 'win32' || !window) return;
    // Turns whatever the page sent into whole pixels that are not negative: 12.6 becomes 13, -4
    // becomes 0, and a missing or non-numeric value becomes 0 as well.
    const [x, y] = [position?.x, position?.y].map(value => Math.max(0, Math.round(Number(value) || 0)));
    window.menu(systemMenuOf(window), x!, y!);
  });
  answerFrom(theme.updateTitleBar, (page, colours) => windowOf(shell, page)?.setColours(colours));
}

/** Windows without a frame of the system have no such menu by themselves. */
function systemMenuOf(window: ShellWindow): MenuItem[] {
  // Built anew for each showing, so that Restore and Maximize are enabled according to the
  // window's present state, never both at once.
  return [
    { label: 'Restore', enabled: window.maximised, click: () => window.maximise(false) },
    { label: 'Minimize', click: () => window.minimise() },
    { label: 'Maximize', enabled: !window.maximised, click: () => window.maximise(true) },
    { type: 'separator' },
    { label: 'Close', click: () => window.close() },
  ];
}

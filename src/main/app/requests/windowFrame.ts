import type { MainBridge } from '@main/bridge';
import { windowOf } from '@main/ground/windowOf';
import { theme, windowFrame } from '@shared/app/bridge';
import type { Shell } from '@shell/types';

/** Handles the buttons of the title bar that the page draws. */
export function registerWindowRequests({ answerFrom }: MainBridge, shell: Shell) {
  answerFrom(windowFrame.minimize, page => windowOf(shell, page)?.minimise());
  answerFrom(windowFrame.toggleMaximize, page => {
    const window = windowOf(shell, page);
    window?.maximise(!window.maximised);
  });
  answerFrom(windowFrame.close, page => windowOf(shell, page)?.close());
  answerFrom(windowFrame.isMaximized, page => windowOf(shell, page)?.maximised ?? false);
  answerFrom(theme.updateTitleBar, (page, colours) => windowOf(shell, page)?.setColours(colours));
}

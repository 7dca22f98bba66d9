import type { Page, Shell, ShellWindow } from '@shell/types';
import type { MainBridge } from '../../bridge';
import { windowOf } from '../window/windowOf';

/** What the buttons of a title bar drawn by the page do. */
export function registerWindowRequests({ registerHandler }: MainBridge, shell: Shell) {
  const register = (channel: string, act: (window: ShellWindow, argument: any) => unknown) =>
    registerHandler(channel, ({ sender }: { sender: Page }, argument) => {
      const window = windowOf(shell, sender);
      return window && act(window, argument);
    });

  register('window:minimize', window => window.minimise());
  register('window:toggleMaximize', window => window.maximise(!window.maximised));
  register('window:close', window => window.close());
  register('window:isMaximized', window => window.maximised);
  register('theme:updateTitleBar', (window, colours) => window.setColours(colours));
}

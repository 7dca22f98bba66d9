import type { Page, Shell, ShellWindow } from '@shell/types';

/** Returns the window that shows the page. */
export function windowOf(shell: Shell, page: Page): ShellWindow | undefined {
  return shell.windows.all().find(window => window.page === page && !window.destroyed);
}

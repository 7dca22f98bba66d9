import type { Page, Shell, ShellWindow } from '@shell/types';

/** The live window that shows a page; none when the page belongs to no window. */
export function windowOf(shell: Shell, page: Page): ShellWindow | undefined {
  return shell.windows.all().find(window => window.page === page && !window.destroyed);
}

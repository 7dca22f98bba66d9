/*
 * Registers the groups of desktop requests on one bridge in a single call. The file watches need
 * only the bridge; the other groups also take the shell, through which they reach the system.
 */
import { registerFileWatchRequests } from '../files/fileWatches';
import type { Main } from '../types';
import { registerAppRequests } from './appInfo';
import { registerClipboardRequests } from './clipboard';
import { registerDialogRequests } from './dialogs';
import { registerShellRequests } from './shellOpen';
import { registerWindowRequests } from './windowFrame';

/** Gives the window access to the desktop. */
export function registerDesktopRequests({ bridge, shell }: Main): void {
  registerAppRequests(bridge, shell);
  registerWindowRequests(bridge, shell);
  registerDialogRequests(bridge, shell);
  registerFileWatchRequests(bridge);
  registerClipboardRequests(bridge, shell);
  registerShellRequests(bridge, shell);
}

/*
 * Brings the main window forward, then leaves the session to the page delivery, which holds the
 * message until the page is ready for it.
 */
import type { Main } from '@main/app/types';
import { cowork } from '@shared/cowork/bridge';
import type { DeliverToPage } from '../pageDelivery';

/** Returns a function that opens a session in the main window. */
export function createSessionOpener(
  { bridge, mainWindow }: Pick<Main, 'bridge' | 'mainWindow'>,
  deliver: DeliverToPage,
) {
  return (sessionId: string): void => {
    mainWindow.focusForReason('desktop notification');
    // Without a window nothing is handed over, so this click is not made up for later.
    if (!mainWindow.current) {
      console.warn(`[DesktopNotification] could not open session ${sessionId} because no main window was available`);
      return;
    }
    deliver(() => {
      console.log(`[DesktopNotification] opening session ${sessionId} from notification`);
      bridge.publish(cowork.onOpenSessionFromNotification, { sessionId });
    });
  };
}

import type { Main } from '@main/app/types';
import { cowork } from '@shared/cowork/bridge';

/** Returns a function that opens a session in the main window, as soon as its page can do so. */
export function createSessionOpener({ bridge, mainWindow }: Pick<Main, 'bridge' | 'mainWindow'>) {
  let pageIsReady = false;
  /** Only the latest click counts. */
  let pending: string | undefined;

  function deliver(): void {
    if (!pending || !pageIsReady || !mainWindow.current || mainWindow.current.page.loading) return;
    const sessionId = pending;
    pending = undefined;
    console.log(`[DesktopNotification] opening session ${sessionId} from notification`);
    bridge.publish(cowork.onOpenSessionFromNotification, { sessionId });
  }

  bridge.answer(cowork.notifyOpenSessionFromNotificationReady, () => {
    pageIsReady = true;
    deliver();
  });
  mainWindow.on('pageLost', () => {
    pageIsReady = false;
  });
  mainWindow.on('loaded', deliver);

  return (sessionId: string): void => {
    mainWindow.focusForReason('desktop notification');
    if (!mainWindow.current) {
      console.warn(`[DesktopNotification] could not open session ${sessionId} because no main window was available`);
      return;
    }
    pending = sessionId;
    deliver();
  };
}

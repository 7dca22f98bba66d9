import type { Main } from '@main/app/types';
import { cowork } from '@shared/cowork/bridge';

/** Runs the function as soon as the main window's page can hear what it sends. */
export type DeliverToPage = (send: () => void) => void;

/** What the user asks for outside the window often opens the window first, and its page takes a moment. */
export function createPageDelivery({ bridge, mainWindow }: Pick<Main, 'bridge' | 'mainWindow'>): DeliverToPage {
  let pageIsReady = false;
  /** Only the latest click counts. */
  let pending: (() => void) | undefined;

  function deliver(): void {
    if (!pending || !pageIsReady || !mainWindow.current || mainWindow.current.page.loading) return;
    const send = pending;
    pending = undefined;
    send();
  }

  bridge.answer(cowork.notifyOpenSessionFromNotificationReady, () => {
    pageIsReady = true;
    deliver();
  });
  mainWindow.on('pageLost', () => {
    pageIsReady = false;
  });
  mainWindow.on('loaded', deliver);

  return send => {
    pending = send;
    deliver();
  };
}

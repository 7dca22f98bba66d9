import { useEffect, useRef } from 'react';

interface MainEventHandlers {
  newTask(): void;
  openSettings(): void;
  openSession(sessionId: string): void;
}

/** What the user asked for outside the window: in the tray, in the menu, with a notification. */
export function useMainEvents(handlers: MainEventHandlers): void {
  const latest = useRef(handlers);
  latest.current = handlers;

  useEffect(() => {
    const { rawEvents, cowork } = window.desktopBridge;
    const cleanups = [
      rawEvents.on('app:newTask', () => latest.current.newTask()),
      rawEvents.on('app:openSettings', () => latest.current.openSettings()),
      cowork.onOpenSessionFromNotification(({ sessionId }) => latest.current.openSession(sessionId)),
    ];
    // The main process now delivers a click on a notification that came before the window was ready.
    cowork.notifyOpenSessionFromNotificationReady().catch(error => console.warn('[App] not reported as ready:', error));
    return () => {
      for (const cleanup of cleanups) cleanup();
    };
  }, []);
}

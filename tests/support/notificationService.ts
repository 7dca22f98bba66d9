/*
 * Plays the desktop's notification service on a test's session bus. Notifications are kept by
 * number in `screen` until the program closes them or the test clicks one.
 */
import type { TestBus } from './sessionBus';

const NAME = 'org.freedesktop.Notifications';
const PATH = '/org/freedesktop/Notifications';

/** A notification service that numbers from 1, with what it has on screen. */
export async function startNotificationService(desktop: TestBus, capabilities: string[]) {
  const screen = new Map<number, unknown[]>();
  let last = 0;
  const service = await desktop.serve(NAME, {
    GetCapabilities: () => ['as', capabilities],
    Notify(...notification) {
      // Each call gets a new number, even one meant to replace an earlier notification.
      last += 1;
      screen.set(last, notification);
      return ['u', last];
    },
    CloseNotification(number) {
      screen.delete(number);
      return [''];
    },
  });
  const click = (number: number) => {
    // A click reports the action first and the closing second, so the program still knows the
    // notification when the action arrives.
    service.signal(PATH, NAME, 'ActionInvoked', 'us', number, 'default');
    service.signal(PATH, NAME, 'NotificationClosed', 'uu', number, 2);
    screen.delete(number);
  };
  return { screen, click, end: service.end };
}

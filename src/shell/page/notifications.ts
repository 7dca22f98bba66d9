/*
 * Shows a notification for each request, reports clicks on it, and closes it when the program
 * withdraws it. The map links the program's ids to the browser's objects.
 */
import { NOTIFY, type NotificationRequest, ShellCall, UNNOTIFY } from '../wire';
import type { Link } from './link';

/** Shows the program's notifications on systems where only the browser can. */
export function showNotifications(link: Pick<Link, 'on' | 'invoke'>): void {
  const icon = () => document.querySelector<HTMLLinkElement>('link[rel=icon]')?.href;
  const shown = new Map<string, Notification>();
  link.on(NOTIFY, ({ id, title, body, persistent }: NotificationRequest) => {
    const notification = new Notification(title, { body, tag: id, requireInteraction: persistent, icon: icon() });
    shown.set(id, notification);
    notification.onclick = () => {
      notification.close();
      void link.invoke(ShellCall.NotificationClicked, id);
    };
    notification.onclose = () => {
      // A newer notification with the same id may already have taken the place, and must stay
      // closable.
      if (shown.get(id) === notification) shown.delete(id);
    };
  });
  link.on(UNNOTIFY, (id: string) => shown.get(id)?.close());
}

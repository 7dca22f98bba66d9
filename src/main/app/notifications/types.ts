import type { WaitingNotificationKind } from '@shared/app/notificationSettings';

/** The desktop notifications that are shown at the moment. */
export interface Notifications {
  clearAllCompletions(reason: string): void;
  closeWaitingNotifications(kind: WaitingNotificationKind, reason: string): void;
}

export const noNotifications: Notifications = { clearAllCompletions() {}, closeWaitingNotifications() {} };

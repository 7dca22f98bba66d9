/*
 * Compares the normalised settings before and after a change, and for each kind that went from on
 * to off has the matching notifications removed.
 */
import type { Settings } from '@main/storage';
import {
  normalizeNotificationSettings,
  TaskCompletionNotificationMode,
  WaitingNotificationKind,
} from '@shared/app/notificationSettings';
import type { Notifications } from '../types';

/** Removes notifications that the user has just switched off. */
export function followNotificationSettings(
  settings: Settings,
  notifications: Pick<Notifications, 'clearAllCompletions' | 'closeWaitingNotifications'>,
): void {
  const { Off } = TaskCompletionNotificationMode;
  settings.followWindow(
    ({ notificationSettings }) => normalizeNotificationSettings(notificationSettings),
    (now, before) => {
      // Only the step to off clears anything. A change from "always" to "unfocused" leaves
      // finished tasks on screen, and a change to some other setting finds the same mode on both
      // sides.
      if (before.taskCompletionNotificationMode !== Off && now.taskCompletionNotificationMode === Off) {
        notifications.clearAllCompletions('task completion notifications disabled');
      }
      if (before.permissionNotificationsEnabled && !now.permissionNotificationsEnabled) {
        notifications.closeWaitingNotifications(
          WaitingNotificationKind.Permission,
          'permission notifications disabled',
        );
      }
      if (before.questionNotificationsEnabled && !now.questionNotificationsEnabled) {
        notifications.closeWaitingNotifications(WaitingNotificationKind.Question, 'question notifications disabled');
      }
    },
  );
}

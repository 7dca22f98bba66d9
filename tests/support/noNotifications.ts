/*
 * Stands in for desktop notifications where a service needs them, and ignores every call.
 */
import type { Notifications } from '@main/desktop/types';

export const noNotifications: Notifications = {
  handleComplete() {},
  handleSessionDeleted() {},
  handlePermissionRequest() {},
  handlePermissionResolved() {},
  clearAllCompletions() {},
  closeWaitingNotifications() {},
};

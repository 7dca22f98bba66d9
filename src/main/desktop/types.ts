import type { WaitingNotificationKind } from '@shared/app/notificationSettings';

/** What other domains tell the notifications of the desktop. */
export interface Notifications {
  /** The session's task is done. */
  handleComplete(sessionId: string): void;
  handleSessionDeleted(sessionId: string): void;
  /** An approval or a question waits for the user. */
  handlePermissionRequest(sessionId: string, request: { requestId: string; toolName: string }): void;
  /** May come before the request itself. */
  handlePermissionResolved(requestId: string): void;
  clearAllCompletions(reason: string): void;
  closeWaitingNotifications(kind: WaitingNotificationKind, reason: string): void;
}

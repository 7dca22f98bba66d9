import type { Notifications } from '@main/desktop/types';
import type { Im } from '@main/im/types';
import { mediaReferencesBySession, mediaSelectionBySession } from '../media/mediaSelection';

interface SessionKeepers extends Pick<Im, 'getIMGatewayManager'> {
  router: { onSessionDeleted(sessionId: string): unknown };
  notifications: Pick<Notifications, 'handleSessionDeleted'>;
  screenshots: { deleteDraft(sessionId: string): Promise<void> };
}

/** Removes everything outside the database that belongs to a deleted session. */
export function forgetSession(keepers: SessionKeepers, sessionId: string): void {
  const { router, notifications, screenshots, getIMGatewayManager } = keepers;
  mediaSelectionBySession.delete(sessionId);
  mediaReferencesBySession.delete(sessionId);
  const steps = [
    // The next message of this IM conversation will start a new session.
    () => getIMGatewayManager()?.getIMStore()?.deleteSessionMappingByCoworkSessionId(sessionId),
    () => router.onSessionDeleted(sessionId),
    () => notifications.handleSessionDeleted(sessionId),
  ];
  screenshots.deleteDraft(sessionId).catch(error => {
    console.warn(`[Cowork] the screenshots of deleted session ${sessionId} stay behind:`, error);
  });
  for (const step of steps) {
    try {
      step();
    } catch (error) {
      // The session is deleted anyway, so continue.
      console.warn(`[Cowork] deleted session ${sessionId} could not be forgotten everywhere:`, error);
    }
  }
}

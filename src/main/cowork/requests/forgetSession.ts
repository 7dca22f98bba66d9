import type { Im } from '@main/im/types';
import { mediaReferencesBySession, mediaSelectionBySession } from '../media/mediaSelection';

interface SessionKeepers extends Pick<Im, 'getIMGatewayManager'> {
  router: { onSessionDeleted(sessionId: string): unknown };
}

/** Removes everything outside the database that belongs to a deleted session. */
export function forgetSession({ router, getIMGatewayManager }: SessionKeepers, sessionId: string): void {
  mediaSelectionBySession.delete(sessionId);
  mediaReferencesBySession.delete(sessionId);
  const steps = [
    // The next message of this IM conversation will start a new session.
    () => getIMGatewayManager()?.getIMStore()?.deleteSessionMappingByCoworkSessionId(sessionId),
    () => router.onSessionDeleted(sessionId),
  ];
  for (const step of steps) {
    try {
      step();
    } catch (error) {
      // The session is deleted anyway, so continue.
      console.warn(`[Cowork] deleted session ${sessionId} could not be forgotten everywhere:`, error);
    }
  }
}

import type { Im } from '@main/im/types';
import { mediaReferencesBySession, mediaSelectionBySession } from '../media/mediaSelection';

interface SessionKeepers extends Pick<Im, 'getIMGatewayManager'> {
  router: { onSessionDeleted(sessionId: string): unknown };
}

/** Drops what the program knows of a deleted session beyond its rows. */
export function forgetSession({ router, getIMGatewayManager }: SessionKeepers, sessionId: string): void {
  mediaSelectionBySession.delete(sessionId);
  mediaReferencesBySession.delete(sessionId);
  const steps = [
    // The next message of the conversation opens a session of its own.
    () => getIMGatewayManager()?.getIMStore()?.deleteSessionMappingByCoworkSessionId(sessionId),
    () => router.onSessionDeleted(sessionId),
  ];
  for (const step of steps) {
    try {
      step();
    } catch (error) {
      // The session is gone, whatever still remembers it.
      console.warn(`[Cowork] deleted session ${sessionId} could not be forgotten everywhere:`, error);
    }
  }
}

import { store } from '@window/state/store';
import { logDiagnostic } from '../diagnostics';
import { continueSession, requestStop } from '../sending';
import { CoworkQueuedFollowUpCoordinator } from './coordinator';

export const followUps = new CoworkQueuedFollowUpCoordinator({
  getState: store.getState,
  dispatch: store.dispatch,
  continueSession,
  stopSession: stopSessionRuntime,
  log: (level, message, error) => logDiagnostic(level, `[CoworkSteer] ${message}`, error),
});

/** Ends the running turn; what was queued behind it waits for the user's word. */
export async function stopSessionRuntime(sessionId: string): Promise<boolean> {
  const stopped = await requestStop(sessionId);
  if (stopped) followUps.handleSessionIdle(sessionId);
  return stopped;
}

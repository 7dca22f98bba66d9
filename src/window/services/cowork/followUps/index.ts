/*
 * Connects the one shared coordinator to the store, the sending functions and the log. The
 * coordinator and the stop function refer to each other, which works because the function is
 * hoisted and reads followUps only when called.
 */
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

/** Stops the running turn. Queued follow-ups then wait until the user sends them. */
export async function stopSessionRuntime(sessionId: string): Promise<boolean> {
  const stopped = await requestStop(sessionId);
  // A turn stopped before it reported running would otherwise leave its starting mark, and the
  // next completion would be ignored.
  if (stopped) followUps.handleSessionIdle(sessionId);
  return stopped;
}

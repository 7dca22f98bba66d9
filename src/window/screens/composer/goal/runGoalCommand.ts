import { coworkService } from '@window/services/cowork';
import { applyOptimisticGoalCommand } from '@window/services/cowork/goals';
import { coworkSlice } from '@window/state/cowork';
import { store } from '@window/state/store';

const goalOf = (sessionId: string) => {
  const { currentSession } = store.getState().cowork;
  return currentSession?.id === sessionId ? currentSession.goal : null;
};

/** Runs a goal command, and shows at once what will come of it. */
export async function runGoalCommand(sessionId: string, command: string): Promise<boolean> {
  const { updateSessionGoal } = coworkSlice.actions;
  const before = goalOf(sessionId);
  const predicted = applyOptimisticGoalCommand(command, before, sessionId);
  if (predicted !== undefined) store.dispatch(updateSessionGoal({ sessionId, goal: predicted }));
  const hasRun = await coworkService.runGoalCommand({ sessionId, command });
  // The runtime may have reported another goal meanwhile.
  if (!hasRun && predicted !== undefined && goalOf(sessionId) === predicted) {
    store.dispatch(updateSessionGoal({ sessionId, goal: before }));
  }
  return hasRun;
}

/*
 * Resets the flags by which a turn waits for maintenance, a retry or a continuation, and announces
 * the end only if the turn was waiting.
 */
import type { ActiveTurn } from '../run/activeTurn';
import { emit, type Turns } from '../turns';
import { isWaitingForRecoverableFollowup } from './waiting';

/** The turn goes on: nothing is awaited any more. */
export function clearContextMaintenanceState(turns: Turns, turn: ActiveTurn, reason: string): void {
  const { settlement, sessionId } = turn;
  // Read before the flags are cleared, because the answer is derived from them and would be lost
  // afterwards.
  const wasWaiting = isWaitingForRecoverableFollowup(turn);
  settlement.hasContextMaintenanceTool = false;
  settlement.hasContextCompactionEvent = false;
  settlement.pendingRecoverableFollowup = false;
  settlement.pendingOpenClawRetry = false;
  settlement.pendingVisibleFinalContinuation = false;
  settlement.pendingThinkingOnlyHint = false;
  if (!wasWaiting) return;
  emit(turns.events, 'contextMaintenance', sessionId, false);
  console.debug(`[OpenClawRuntime] context maintenance ended because ${reason}.`);
}

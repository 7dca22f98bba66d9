import { CoworkSessionStatus } from '@shared/cowork/enums';
import { emit, type Turns } from '../turns';
import type { ActiveTurn } from './activeTurn';

/** Stores the status first, so that a listener which reads the session finds it there. */
export function showRunning(turns: Turns, sessionId: string): void {
  turns.throttle.writeStatus(sessionId, CoworkSessionStatus.Running);
  emit(turns.events, 'sessionStatus', sessionId, CoworkSessionStatus.Running);
}

/** Shows whether the runtime tidies up the conversation, or is about to repeat a model call. */
export function showContextMaintenance(turns: Turns, turn: ActiveTurn, isActive: boolean): void {
  if (turn.showsContextMaintenance === isActive) return;
  turn.showsContextMaintenance = isActive;
  emit(turns.events, 'contextMaintenance', turn.sessionId, isActive);
}

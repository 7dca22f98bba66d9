import { CoworkSessionStatus } from '@shared/cowork/enums';
import { emit, type Turns } from '../turns';

/** Stored before anybody hears of it. */
export function showRunning(turns: Turns, sessionId: string): void {
  turns.store.updateSession(sessionId, { status: CoworkSessionStatus.Running });
  emit(turns.events, 'sessionStatus', sessionId, CoworkSessionStatus.Running);
}

import { CoworkSessionStatus } from '@shared/cowork/enums';
import { emit, type Turns } from '../turns';

/** Stores the status before anybody hears of it. */
export function showStatus(turns: Turns, sessionId: string, status: CoworkSessionStatus): void {
  turns.store.updateSession(sessionId, { status });
  emit(turns.events, 'sessionStatus', sessionId, status);
}

export const showRunning = (turns: Turns, sessionId: string) =>
  showStatus(turns, sessionId, CoworkSessionStatus.Running);

import { CoworkMessageType, CoworkSessionStatus } from '@shared/cowork/enums';
import { addRow } from '../messages/rows';
import { t } from '../texts';
import { emit, type Turns } from '../turns';
import type { ActiveTurn } from './activeTurn';
import { endTurn } from './endTurn';
import { syncHistoryInBackground } from './syncHistory';

/** The reason of runs that somebody has stopped: the user, or the agent that they helped. */
const STOPPED = 'stopped';

/** Ends the turn of a run that the runtime has aborted, usually because of its time limit. */
export function endAbortedTurn(turns: Turns, turn: ActiveTurn, stopReason?: unknown): void {
  const { sessionId, sessionKey, runId } = turn;
  endTurn(turns, sessionId, {
    status: CoworkSessionStatus.Idle,
    tell() {
      if (turn.stopRequested) return;
      if (stopReason === STOPPED) {
        emit(turns.events, 'sessionStatus', sessionId, CoworkSessionStatus.Idle);
        emit(turns.events, 'sessionStopped', sessionId);
        return;
      }
      addRow(turns, sessionId, CoworkMessageType.Assistant, t('taskTimedOut'), { isTimeout: true });
      emit(turns.events, 'complete', sessionId, runId);
    },
  });
  syncHistoryInBackground(turns, sessionId, sessionKey);
}

import { CoworkMessageType, CoworkSessionStatus } from '@shared/cowork/enums';
import { addRow } from '../messages/rows';
import { t } from '../texts';
import { emit, type Turns } from '../turns';
import type { ActiveTurn } from './activeTurn';
import { endTurn } from './endTurn';
import { syncHistoryInBackground } from './syncHistory';

/** Ends the turn of a run that the runtime has aborted, usually because of its time limit. */
export function endAbortedTurn(turns: Turns, turn: ActiveTurn): void {
  const { sessionId, sessionKey, runId } = turn;
  endTurn(turns, sessionId, {
    status: CoworkSessionStatus.Idle,
    tell() {
      if (turn.stopRequested) return;
      addRow(turns, sessionId, CoworkMessageType.Assistant, t('taskTimedOut'), { isTimeout: true });
      emit(turns.events, 'complete', sessionId, runId);
    },
  });
  syncHistoryInBackground(turns, sessionId, sessionKey);
}

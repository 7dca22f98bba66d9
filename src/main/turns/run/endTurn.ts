import { TurnFailed } from '@main/cowork';
import { ContinuityCapsuleSource, CoworkMessageType, CoworkSessionStatus } from '@shared/cowork/enums';
import type { CoworkErrorDetail } from '@shared/cowork/records';
import { isCronSessionKey, isSubagentSessionKey } from '@shared/cowork/sessionKeys';
import { failOpenCompaction } from '../messages/compactionRow';
import { addRow, finalizeStreamingMessages, finishRow, latestMessages } from '../messages/rows';
import { rememberSessionKey, toSessionKey } from '../sessions/sessionKeys';
import { emit, guarded, isCurrentTurn, memoryOf, type Turns } from '../turns';
import { abortRun } from './abortRun';
import type { ActiveTurn } from './activeTurn';
import { describeOwnFailure } from './runFailure';
import { showContextMaintenance } from './status';

interface Ending {
  status: CoworkSessionStatus;
  /** Runs before the status is stored and announced. */
  before?(): void;
  /** Emits the events of the turn's end. */
  tell(): void;
  /** Rejects the promise of the turn. */
  error?: Error;
}

export interface TurnFailure {
  /** For listeners and the row's metadata. */
  error: string;
  /** For the user. */
  text: string;
  detail?: CoworkErrorDetail;
}

/**
 * Every turn ends here: its rows become final, its status is stored, the listeners are told and the session is free. If
 * the database refuses one of the writes, the turn still ends, but with an error.
 */
export function endTurn(turns: Turns, sessionId: string, { status, before, tell, error }: Ending): void {
  const turn = turns.activeTurns.get(sessionId);
  let failure = error;
  try {
    if (turn) {
      finalizeStreamingMessages(turns, turn);
      failOpenCompaction(turns, turn);
    }
    before?.();
    turns.throttle.writeStatus(sessionId, status);
    tell();
  } catch (thrown) {
    console.error(`[OpenClawRuntime] the turn of session ${sessionId} could not be ended in order:`, thrown);
    failure ??= new TurnFailed(toError(thrown).message);
    guarded('the status of a failed turn', () => turns.throttle.writeStatus(sessionId, CoworkSessionStatus.Error));
    emit(turns.events, 'error', sessionId, failure.message);
  }
  turns.approvals.clearBlocking(sessionId, turn?.sessionKey);
  cleanupSessionTurn(turns, sessionId, status);
  turns.lines.end(sessionId, failure);
  turns.afterTurn(sessionId, failure ? CoworkSessionStatus.Error : status);
}

export function failTurn(turns: Turns, sessionId: string, { error, text, detail }: TurnFailure): void {
  endTurn(turns, sessionId, {
    status: CoworkSessionStatus.Error,
    tell() {
      addRow(turns, sessionId, CoworkMessageType.System, text, { error, ...(detail && { errorDetail: detail }) });
      emit(turns.events, 'error', sessionId, error);
    },
    error: new TurnFailed(error),
  });
}

/** Fails the turn if its normal ending throws, so that it never stays open. */
export function endInAnyCase(turns: Turns, turn: ActiveTurn, ending: Promise<void>): void {
  ending.catch(thrown => {
    console.error(`[OpenClawRuntime] the end of a turn failed in session ${turn.sessionId}:`, thrown);
    if (isCurrentTurn(turns, turn)) failTurn(turns, turn.sessionId, describeOwnFailure(turns, toError(thrown).message));
  });
}

/** Releases everything that belongs to the turn. Does nothing for a session without one. */
function cleanupSessionTurn(turns: Turns, sessionId: string, status: CoworkSessionStatus): void {
  const turn = turns.activeTurns.get(sessionId);
  guarded('the clean-up of a turn', () => {
    if (turn) releaseTurn(turns, turn);
    if (status === CoworkSessionStatus.Completed) {
      turns.continuity.refreshContinuityCapsule(sessionId, ContinuityCapsuleSource.PostRun);
    }
  });
  turns.activeTurns.delete(sessionId);
}

function releaseTurn(turns: Turns, turn: ActiveTurn): void {
  const { sessionId, sessionKey, settlement } = turn;
  clearTimeout(turn.timeoutTimer);
  clearTimeout(turn.planMode?.timer);
  turns.services.setCoworkProxySessionId?.(null);
  turns.turnHistory.clearSession(sessionId);
  const allowRetryReopen = settlement.release?.();
  for (const runId of turn.knownRunIds) {
    turns.closedRuns.rememberRecentlyClosedRunId(runId, { sessionId, sessionKey, allowRetryReopen });
    turns.sessionIdByRunId.delete(runId);
    turns.eventOrder.forgetRun(runId);
  }
  showContextMaintenance(turns, turn, false);
}

/** Ends the turn here at once, and asks the runtime to abort the run. */
export function stopSession(turns: Turns, sessionId: string): void {
  const turn = turns.activeTurns.get(sessionId);
  const memory = memoryOf(turns, sessionId);
  // Deleting the session needs this key to delete the runtime's transcript, also after a restart of the program.
  const session = turns.store.getSession(sessionId, 0);
  if (session) rememberSessionKey(turns, sessionId, toSessionKey(sessionId, session.agentId));
  const ownKey = session?.claudeSessionId;
  if (ownKey && isSubagentSessionKey(ownKey)) rememberSessionKey(turns, sessionId, ownKey);
  if (ownKey && isCronSessionKey(ownKey)) memory.jobKey = ownKey;
  if (turn) {
    turn.stopRequested = true;
    memory.manuallyStopped = true;
    console.log(`[OpenClawRuntime] user requested stop, aborting gateway run ${turn.runId}.`);
    abortRun(turns, turn);
  } else {
    console.log('[OpenClawRuntime] received stop before a gateway run became active.', `Session ${sessionId}.`);
  }
  memory.stoppedAt = performance.now();
  endTurn(turns, sessionId, {
    status: CoworkSessionStatus.Idle,
    before() {
      turns.approvals.clearBySession(sessionId);
      if (turn) markStopped(turns, sessionId);
    },
    tell() {
      emit(turns.events, 'sessionStatus', sessionId, CoworkSessionStatus.Idle);
      emit(turns.events, 'sessionStopped', sessionId);
    },
  });
}

function markStopped(turns: Turns, sessionId: string): void {
  const last = latestMessages(turns, sessionId).at(-1);
  if (!last || last.type === CoworkMessageType.User) return;
  finishRow(turns, sessionId, last.id, last.content, { ...last.metadata, isStopped: true });
}

export function stopAllSessions(turns: Turns): void {
  for (const sessionId of turns.lines.sessionIds) {
    turns.lines.dropWaiting(sessionId);
    const turn = turns.activeTurns.get(sessionId);
    // The runtime notes itself that the program's end has interrupted a job.
    if (turn?.isJobRun) endTurn(turns, sessionId, { status: CoworkSessionStatus.Idle, tell() {} });
    else stopSession(turns, sessionId);
  }
}

/** Forgets a deleted session, and deletes the runtime's transcript in the background. */
export function deleteSession(turns: Turns, sessionId: string): void {
  turns.lines.dropWaiting(sessionId);
  if (turns.lines.has(sessionId)) stopSession(turns, sessionId);
  turns.approvals.clearBySession(sessionId);
  const sideQuestion = turns.sideQuestions.pending.get(sessionId);
  if (sideQuestion) turns.sideQuestions.forget(sideQuestion);
  const keys = [...turns.sessionIdBySessionKey].filter(([, owner]) => owner === sessionId).map(([key]) => key);
  for (const key of keys) {
    turns.sessionIdBySessionKey.delete(key);
    turns.contextWindows.bySessionKey.delete(key);
  }
  const jobKey = turns.sessions.get(sessionId)?.jobKey;
  if (jobKey) keys.push(jobKey);
  if (keys.length > 0) void turns.historySync.deleteGatewaySessionTranscripts(keys);
  turns.subagents.onSessionDeleted(sessionId);
  turns.throttle.forget(sessionId);
  turns.continuity.forgetSession(sessionId);
  turns.sessions.delete(sessionId);
}

export const toError = (thrown: unknown) => (thrown instanceof Error ? thrown : new Error(String(thrown)));

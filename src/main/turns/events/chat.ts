/*
 * Leads a run's chat events to its turn. Deltas and final answers go to the turn's settlement,
 * while aborts and errors end the turn here unless something keeps it going. To get that far, an
 * event needs a state, a turn, and the consent of the event order for its run and sequence number.
 */
import { trimmedText } from '@shared/cowork/text';
import { SERVICE_RESTART_REASON } from '@shared/runtime';
import { summarizeGatewayMessageShape } from '../errors/messageShape';
import { hidesSilentRun } from '../jobs/jobRuns';
import { lacksPlan, recoversAfterAbort, retryIncompletePlanModeResponse } from '../planMode/recovery';
import { endAbortedTurn } from '../run/abortedTurn';
import type { ActiveTurn } from '../run/activeTurn';
import { endInAnyCase, failTurn } from '../run/endTurn';
import { describeOwnFailure, describeRunFailure } from '../run/runFailure';
import { syncHistoryInBackground } from '../run/syncHistory';
import { resolveTurnForEvent } from '../run/turnOfEvent';
import { logThinkingDiagnostic, summarizeThinkingMessageForDiagnostics, tail } from '../thinking/diagnostics';
import type { Turns } from '../turns';

type Payload = Record<string, unknown>;

/** The reason of runs that were aborted because the gateway shuts down. */
const INTERRUPTED = 'interrupted';

/** Handles the deltas of a run and its one terminal event. */
export function handleChatEvent(turns: Turns, payload: Payload, seq: unknown): void {
  const { state, message, stopReason } = payload;
  if (!state) return;
  const runId = trimmedText(payload.runId);
  logThinkingDiagnostic('chat-event', { seq, state, run: tail(runId), stopReason }, () =>
    summarizeThinkingMessageForDiagnostics(message),
  );
  const turn = resolveTurnForEvent(turns, payload);
  // Logged before the check for a turn, so that a terminal event that is dropped below leaves a
  // trace too.
  if (state !== 'delta') {
    const shape = summarizeGatewayMessageShape(message);
    console.debug('[OpenClawRuntime] terminal chat received:', { state, runId, sessionId: turn?.sessionId, shape });
  }
  // The turn is checked first, so the event order is not asked about events that have none.
  if (!turn || !turns.eventOrder.accepts('chat', runId, seq)) return;
  switch (state) {
    case 'delta':
      // A settlement without this method ignores deltas.
      turn.settlement.takeDelta?.(payload);
      break;
    case 'final':
      // Stands before the check for silent runs, so it also happens for a run that stays hidden.
      turns.subagents.tryMarkDoneFromAnnounceRunId(runId);
      if (hidesSilentRun(turns, turn, message)) return;
      // The call runs at once up to its first await; endInAnyCase gets the promise for the rest.
      endInAnyCase(turns, turn, takeFinal(turns, turn, payload));
      break;
    case 'aborted':
      handleChatAborted(turns, turn, payload);
      break;
    case 'error':
      // A settlement without this method, or one that declines, lets the error fail the turn.
      if (!turn.settlement.outlivesError?.(payload)) handleChatError(turns, turn, payload);
  }
}

async function takeFinal(turns: Turns, turn: ActiveTurn, payload: Payload): Promise<void> {
  // Nothing is awaited otherwise: the end of the run follows at once, and has to find the turn settled.
  if (lacksPlan(turn, payload.message) && (await retryIncompletePlanModeResponse(turns, turn))) return;
  await turn.settlement.takeFinal(payload);
}

function handleChatAborted(turns: Turns, turn: ActiveTurn, payload: Payload): void {
  // If a recovery takes over, the turn is not ended here and no warning is logged.
  if (recoversAfterAbort(turns, turn)) return;
  console.warn('[AbortDiag] chat aborted event received', {
    sessionId: turn.sessionId,
    runId: turn.runId,
    sessionKey: turn.sessionKey,
    elapsed: `${((Date.now() - turn.startedAtMs) / 1_000).toFixed(1)}s`,
    stopReason: payload.stopReason ?? 'unknown',
    stopRequested: turn.stopRequested,
  });
  // An abort by the gateway's shutdown is shown as a failure with a reason of its own; other
  // aborts end the turn as aborted.
  if (payload.stopReason === INTERRUPTED) {
    failTurn(turns, turn.sessionId, describeOwnFailure(turns, SERVICE_RESTART_REASON));
  } else {
    endAbortedTurn(turns, turn, payload.stopReason);
  }
}

function handleChatError(turns: Turns, turn: ActiveTurn, payload: Payload): void {
  const { sessionId, sessionKey } = turn;
  const failure = describeRunFailure(turns, sessionId, payload.errorMessage, payload, { withImageHint: true });
  console.warn('[OpenClawRuntime] a run has failed.', { sessionId, ...failure.detail });
  failTurn(turns, sessionId, failure);
  // Comes after the turn has failed and is not awaited, so the user sees the error without waiting
  // for the history.
  syncHistoryInBackground(turns, sessionId, sessionKey);
}

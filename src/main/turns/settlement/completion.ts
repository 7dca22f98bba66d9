/*
 * Decides when a turn is complete if its final message may be followed by more, or never comes.
 * The state lives in turn.settlement, with one timer for a deferred final and another for a run
 * that ended without one. New output postpones or cancels these timers; if one fires, the turn is
 * completed, where needed after a look at the history. Reading the history takes time, so the code
 * checks afterwards that the turn is still the current one. The paths that complete a turn meet in
 * completeTurn, which hands over to endTurn.
 */
import { extractGatewayMessageText } from '@main/sync';
import { CoworkMessageType, CoworkSessionStatus } from '@shared/cowork/enums';
import { isManagedSessionKey } from '@shared/cowork/sessionKeys';
import { isRecord } from '@shared/json';
import { addRow, resolveAssistantMessageIdForUsage } from '../messages/rows';
import type { ActiveTurn } from '../run/activeTurn';
import { endInAnyCase, endTurn } from '../run/endTurn';
import { showRunning } from '../run/status';
import { t } from '../texts';
import { emit, isCurrentTurn, laterInTurn, type Turns } from '../turns';
import { syncUsageMetadata } from '../usage';
import { syncFinalAssistantWithHistory } from './finalHistory';
import { clearContextMaintenanceState } from './maintenance';
import {
  CHAT_FINAL_COMPLETION_GRACE_MS,
  hasTurnToolWork,
  isWaitingForRecoverableFollowup,
  shouldWaitForLifecycleFallbackContinuation,
} from './waiting';

/**
 * Options left out are stored as undefined. For flushOnLifecycleEnd that is not the same as false:
 * only an explicit false marks a silent wait.
 */
interface DeferOptions {
  graceMs?: number;
  flushOnLifecycleEnd?: boolean;
  allowLateContinuation?: boolean;
}

/**
 * The pending flags are added to those of earlier waits and do not replace them.
 */
interface RetryWait {
  reason: string;
  graceMs: number;
  pendingThinkingOnlyHint?: boolean;
  pendingVisibleFinalContinuation?: boolean;
}

/** The run is expected to go on: the turn stays open for a while. */
export function waitForRecoverableOpenClawRetry(turns: Turns, turn: ActiveTurn, runId: string, wait: RetryWait): void {
  const { sessionId, settlement } = turn;
  const details = [`Session ${sessionId}.`, `Run ${runId}.`, `Reason ${wait.reason}.`];
  // A replaced or stopped turn must not wait, or its session would be shown as running again.
  if (!isCurrentTurn(turns, turn) || turn.stopRequested) {
    console.debug('[OpenClawRuntime] skipped recoverable follow-up wait for stale turn.', ...details);
    return;
  }
  settlement.pendingRecoverableFollowup = true;
  settlement.pendingOpenClawRetry = true;
  // With ||= a flag that is already true stays true, so a second wait without the hint does not
  // take back the first one's.
  settlement.pendingThinkingOnlyHint ||= wait.pendingThinkingOnlyHint;
  settlement.pendingVisibleFinalContinuation ||= wait.pendingVisibleFinalContinuation;
  showRunning(turns, sessionId);
  emit(turns.events, 'contextMaintenance', sessionId, true);
  // The false makes this a silent wait. Later output then cancels it without a new timer, and a
  // chat error during it counts as real.
  deferChatFinalCompletion(turns, turn, runId, {
    graceMs: wait.graceMs,
    flushOnLifecycleEnd: false,
    allowLateContinuation: true,
  });
  console.log('[OpenClawRuntime] delayed chat.final while waiting for OpenClaw retry.', ...details);
}

/** Completes the turn unless more of it arrives in time. */
export function deferChatFinalCompletion(turns: Turns, turn: ActiveTurn, runId: string, options: DeferOptions = {}) {
  const { settlement } = turn;
  // A turn has one completion timer at most. Without this, an earlier timer would still fire and
  // complete the turn too soon.
  clearTimeout(settlement.finalCompletionTimer);
  settlement.finalCompletionRunId = runId;
  settlement.finalCompletionFlushOnLifecycleEnd = options.flushOnLifecycleEnd;
  settlement.finalCompletionAllowLateContinuation = options.allowLateContinuation;
  // With ?? a grace of 0 is kept; only a missing value takes the default.
  const graceMs = options.graceMs ?? CHAT_FINAL_COMPLETION_GRACE_MS;
  settlement.finalCompletionTimer = laterInTurn(turns, turn, graceMs, 'the completion of a turn', () => {
    endInAnyCase(turns, turn, completeDeferredChatFinalNow(turns, turn, runId));
  });
  console.debug('[OpenClawRuntime] deferred chat.final completion to allow retry or compaction follow-up.');
}

export async function completeDeferredChatFinalNow(turns: Turns, turn: ActiveTurn, runId: string): Promise<void> {
  const { settlement, answer } = turn;
  // Needed when a stale error brings the completion forward, since the timer is still running
  // then.
  clearTimeout(settlement.finalCompletionTimer);
  settlement.finalCompletionTimer = undefined;
  // A function, because it is asked twice: the history read in between can fill in the answer and
  // make the hint needless.
  const isUnanswered = () => settlement.pendingThinkingOnlyHint && !answer.currentText.trim();
  // An answer with a call number is not looked up in the history.
  if (isUnanswered() && answer.call === undefined) {
    await syncFinalAssistantWithHistory(turns, turn).catch(error =>
      console.warn('[OpenClawRuntime] the final answer could not be read from the history:', error),
    );
    // The turn may have ended or been replaced during the wait, and completing it now would touch
    // the wrong one.
    if (!isCurrentTurn(turns, turn)) return;
  }
  const needsHint = isUnanswered();
  // A retry can arrive after the turn has closed. reopenRecentlyClosedRunForRetry refuses a closed
  // run that does not carry this permission.
  if (settlement.finalCompletionAllowLateContinuation) settlement.allowRecentlyClosedRunRetryReopenOnCleanup = true;
  completeTurn(turns, turn, runId, () => {
    if (needsHint) addThinkingOnlyHint(turns, turn);
    forgetDeferredCompletion(turn);
    clearContextMaintenanceState(turns, turn, 'deferred completion finished');
  });
}

/** More of the answer has come. */
export function postponeChatFinalCompletion(turns: Turns, turn: ActiveTurn, reason: string): void {
  const { settlement, sessionId } = turn;
  // Without a timer no completion is pending, so there is nothing to postpone.
  if (!settlement.finalCompletionTimer) return;
  const runId = settlement.finalCompletionRunId ?? turn.runId;
  // This and the run id are read before forgetDeferredCompletion clears them.
  const wasSilent = settlement.finalCompletionFlushOnLifecycleEnd === false;
  clearTimeout(settlement.finalCompletionTimer);
  forgetDeferredCompletion(turn);
  showRunning(turns, sessionId);
  clearContextMaintenanceState(turns, turn, reason);
  // The run that goes on brings its own final.
  if (wasSilent) {
    console.debug(`[OpenClawRuntime] canceled silent maintenance completion because ${reason}.`);
    return;
  }
  // Starts the wait afresh without options, so the default grace applies and the new wait is not a
  // silent one.
  deferChatFinalCompletion(turns, turn, runId);
  console.debug(`[OpenClawRuntime] postponed deferred chat.final completion because ${reason}.`);
}

/** Completes a turn whose run has ended without a word about its answer. */
export function scheduleLifecycleEndFallback(
  turns: Turns,
  turn: ActiveTurn,
  endingRunId: string | undefined,
  delayMs: number,
): void {
  const { settlement } = turn;
  clearTimeout(settlement.lifecycleEndFallbackTimer);
  console.debug('[OpenClawRuntime] scheduled lifecycle end fallback for missing chat.final.');
  settlement.lifecycleEndFallbackTimer = laterInTurn(turns, turn, delayMs, 'the lifecycle end fallback', () => {
    // Cleared first, so that cancelLifecycleEndFallback does not take a timer that has fired for a
    // pending one.
    settlement.lifecycleEndFallbackTimer = undefined;
    // An end of a run that is not bound to this turn completes nothing. Without a run id the check
    // is skipped.
    if (endingRunId && !turn.knownRunIds.has(endingRunId)) return;
    // The other wait has a completion of its own, and this one would cut it short.
    if (isWaitingForRecoverableFollowup(turn) || settlement.finalCompletionTimer) {
      console.debug('[OpenClawRuntime] lifecycle end fallback stayed open while waiting for retry follow-up.');
      return;
    }
    console.log('[OpenClawRuntime] agent lifecycle end fallback completed a turn that missed chat final.');
    endInAnyCase(turns, turn, completeChannelTurnFallback(turns, turn));
  });
}

export function cancelLifecycleEndFallback(turns: Turns, turn: ActiveTurn, reason: string): void {
  const { settlement, sessionId } = turn;
  if (!settlement.lifecycleEndFallbackTimer) return;
  clearTimeout(settlement.lifecycleEndFallbackTimer);
  settlement.lifecycleEndFallbackTimer = undefined;
  showRunning(turns, sessionId);
  console.debug(`[OpenClawRuntime] canceled lifecycle end fallback because ${reason}.`);
}

/** The runtime's history tells what the events did not. */
export async function completeChannelTurnFallback(turns: Turns, turn: ActiveTurn): Promise<void> {
  const { settlement, sessionId, sessionKey, runId } = turn;
  try {
    // A managed session needs only its final answer brought up to date; under another key the
    // session's history is synced.
    if (isManagedSessionKey(sessionKey)) await syncFinalAssistantWithHistory(turns, turn);
    else await turns.historySync.syncSessionHistoryFromGateway(sessionId, sessionKey);
  } catch (error) {
    // A failed read is only logged, so the turn can still complete with what it has.
    console.warn('[OpenClawRuntime] fallback final sync failed:', error);
  }
  if (!isCurrentTurn(turns, turn)) return;
  // A final or a retry may have come during the read, and then that path completes the turn.
  if (isWaitingForRecoverableFollowup(turn) || settlement.finalCompletionTimer) return;
  const decision = shouldWaitForLifecycleFallbackContinuation(turns, turn);
  if (decision.wait && turn.answer.call === undefined) {
    waitForRecoverableOpenClawRetry(turns, turn, runId, decision);
    console.log(
      '[OpenClawRuntime] lifecycle fallback stayed open after history sync because a retry may follow.',
      `Session ${sessionId}.`,
      `Run ${runId}.`,
      `Reason ${decision.reason}.`,
    );
    return;
  }
  // Usage goes to the open answer row, or else to the last one committed.
  const preferred = turn.answer.assistantMessageId ?? turn.answer.lastCommittedAssistantMessageId;
  const messageId = resolveAssistantMessageIdForUsage(turns, sessionId, preferred);
  if (hasTurnToolWork(turns, turn)) settlement.allowRecentlyClosedRunRetryReopenOnCleanup = true;
  completeTurn(turns, turn, runId);
  // Runs after the completion and is not awaited, so slow usage data does not hold up the end of
  // the turn.
  if (messageId) void syncUsageMetadata(turns, sessionId, sessionKey, messageId);
}

/**
 * An old failure of a tool can come as an error after a successful answer. The answer counts. Gives false when the
 * error is a real one.
 */
export function completeDeferredFinalOnStaleChatError(
  turns: Turns,
  turn: ActiveTurn,
  payload: Record<string, unknown>,
): boolean {
  const { settlement, sessionId, knownRunIds } = turn;
  // There must be a final waiting to be completed. In a silent wait the run was expected to go on,
  // so the error is a real one.
  if (!settlement.finalCompletionTimer || settlement.finalCompletionFlushOnLifecycleEnd === false) return false;
  const errorRunId = typeof payload.runId === 'string' ? payload.runId.trim() : '';
  // An error without a run id is accepted as this turn's; one that names an unknown run is not.
  if (errorRunId && !knownRunIds.has(errorRunId)) return false;
  if ([...knownRunIds].some(runId => turns.closedRuns.isTerminated(runId))) return false;
  const runId = settlement.finalCompletionRunId ?? turn.runId;
  const told = typeof payload.errorMessage === 'string' ? payload.errorMessage.trim() : '';
  // Serves the log only. The error's own message comes first, then the text of its message record,
  // then 'unknown'.
  const text = told || (isRecord(payload.message) ? extractGatewayMessageText(payload.message) : '') || 'unknown';
  console.warn(
    '[OpenClawRuntime] ignored a stale chat error after a successful final; completing the deferred final instead.',
    `Session ${sessionId}.`,
    `Run ${errorRunId || runId}.`,
    text.slice(0, 200),
  );
  // Completes at once instead of waiting for the timer. The true below is returned before the
  // completion has finished.
  endInAnyCase(turns, turn, completeDeferredChatFinalNow(turns, turn, runId));
  return true;
}

function completeTurn(turns: Turns, turn: ActiveTurn, runId: string, before = () => {}): void {
  endTurn(turns, turn.sessionId, {
    status: CoworkSessionStatus.Completed,
    before,
    tell: () => emit(turns.events, 'complete', turn.sessionId, runId),
  });
}

/**
 * Forgets the timer without stopping it, so callers have to clear it first.
 */
function forgetDeferredCompletion({ settlement }: ActiveTurn): void {
  settlement.finalCompletionTimer = undefined;
  settlement.finalCompletionRunId = undefined;
  settlement.finalCompletionFlushOnLifecycleEnd = undefined;
  settlement.finalCompletionAllowLateContinuation = undefined;
}

function addThinkingOnlyHint(turns: Turns, { sessionId }: ActiveTurn): void {
  addRow(turns, sessionId, CoworkMessageType.System, t('taskThinkingOnly'));
  console.warn('[OpenClawRuntime] thinking-only response detected after waiting for follow-up in session', sessionId);
}

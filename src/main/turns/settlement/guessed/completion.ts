/*
 * Decides when a turn with uncounted model calls is over, given that its run may still retry,
 * compact its context or continue. A final message starts a timer in `ending.completion`; further
 * output postpones or cancels it, and its expiry completes the turn. A run that ends without a
 * final message gets a separate fallback timer, which reads the history before it completes
 * anything. The functions share the guess, so each one that has awaited the history checks that
 * the turn is still current before ending it.
 */
import { extractGatewayMessageText } from '@main/sync';
import { trimmedText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import { extractLastAssistantSegmentInTurn, inspectCurrentTurnToolWork } from '../../history';
import { finishAnswer } from '../../messages/answerRow';
import { isPlanModeResponseComplete } from '../../planMode/plan';
import { endInAnyCase } from '../../run/endTurn';
import { showContextMaintenance, showRunning } from '../../run/status';
import { isCurrentTurn, laterInTurn } from '../../turns';
import {
  addThinkingOnlyHint,
  adoptAnswer,
  catchUpWithHistory,
  completeTurn,
  completeTurnWithoutFinal,
  readTurnHistory,
} from '../ending';
import type { Payload } from '../settlement';
import { type Guess, isWaitingForRecoverableFollowup } from './guess';
import {
  CHAT_FINAL_COMPLETION_GRACE_MS,
  hasTurnToolWork,
  shouldWaitForLifecycleFallbackContinuation,
  TOOL_USE_FINAL_LIFECYCLE_END_GRACE_MS,
} from './waiting';

/** Keeps the turn open for a while, because the run is expected to go on. */
export function waitForRecoverableOpenClawRetry(
  guess: Guess,
  runId: string,
  { reason, graceMs }: { reason: string; graceMs: number },
): void {
  const { turns, turn, ending } = guess;
  const details = [`Session ${turn.sessionId}.`, `Run ${runId}.`, `Reason ${reason}.`];
  // A turn that was stopped or replaced must not be shown as running again or be given a new
  // timer.
  if (!isCurrentTurn(turns, turn) || turn.stopRequested) {
    console.debug('[OpenClawRuntime] skipped recoverable follow-up wait for stale turn.', ...details);
    return;
  }
  ending.pendingRecoverableFollowup = true;
  showRunning(turns, turn.sessionId);
  showContextMaintenance(turns, turn, true);
  // The wait has a limit: if no follow-up arrives within graceMs, this timer completes the turn.
  // The silent mark also lets later output drop the completion, makes a chat error count as real,
  // and allows the turn to reopen.
  deferChatFinalCompletion(guess, runId, { graceMs, isSilent: true });
  console.log('[OpenClawRuntime] delayed chat.final while waiting for OpenClaw retry.', ...details);
}

/** Completes the turn after a pause, unless more of it arrives first. */
export function deferChatFinalCompletion(
  guess: Guess,
  runId: string,
  { graceMs = CHAT_FINAL_COMPLETION_GRACE_MS, isSilent = false } = {},
): void {
  const { turns, turn, ending } = guess;
  // A turn has one pending completion at a time, so a later final message replaces both the timer
  // and the run id of the earlier one.
  clearTimeout(ending.completion?.timer);
  const timer = laterInTurn(turns, turn, graceMs, 'the completion of a turn', () => {
    completeDeferredChatFinalNow(guess, runId);
  });
  ending.completion = { timer, runId, isSilent };
  console.debug('[OpenClawRuntime] deferred chat.final completion to allow retry or compaction follow-up.');
}

export function completeDeferredChatFinalNow(guess: Guess, runId: string): void {
  endInAnyCase(guess.turns, guess.turn, completeDeferred(guess, runId));
}

async function completeDeferred(guess: Guess, runId: string): Promise<void> {
  const { turns, turn, ending, text } = guess;
  // A function rather than a value, because it is asked again after the history may have supplied
  // the text.
  const isUnanswered = () => ending.pendingThinkingOnlyHint && !text.currentText.trim();
  // This has to come before cancelCompletion, which sets the completion to null and so loses the
  // silent mark.
  if (ending.completion?.isSilent) ending.mayReopen = true;
  cancelCompletion(guess);
  if (turn.planMode && !isPlanModeResponseComplete(text.currentText)) {
    await syncFinalAssistantWithHistory(guess, takePlan);
  }
  if (isUnanswered()) await syncFinalAssistantWithHistory(guess);
  // Either history request may have outlasted the turn, and completing it now could end the one
  // that followed in the same session.
  if (!isCurrentTurn(turns, turn)) return;
  const needsHint = isUnanswered();
  completeTurn(turns, turn, runId, () => {
    if (needsHint) addThinkingOnlyHint(turns, turn);
    clearContextMaintenanceState(guess, 'deferred completion finished');
  });
}

/** A whole plan in the runtime's history takes the place of the answer so far. */
function takePlan({ turns, turn }: Guess, history: unknown[]): void {
  const plan = extractLastAssistantSegmentInTurn(history);
  if (!isPlanModeResponseComplete(plan)) return;
  // With no row open, the last stored one becomes the open one again, so that the plan can replace
  // it instead of standing beside it.
  turn.answer.assistantMessageId ??= turn.answer.lastCommittedAssistantMessageId;
  finishAnswer(turns, turn, plan, undefined);
}

/** Gives the turn more time, because more of the answer has arrived. */
export function postponeChatFinalCompletion(guess: Guess, reason: string): void {
  const { turns, turn, ending } = guess;
  if (!ending.completion) return;
  // Copied out first, since cancelCompletion clears the object that holds them.
  const { runId, isSilent } = ending.completion;
  cancelCompletion(guess);
  showRunning(turns, turn.sessionId);
  clearContextMaintenanceState(guess, reason);
  // The run that goes on sends a final message of its own.
  if (isSilent) {
    console.debug(`[OpenClawRuntime] canceled silent maintenance completion because ${reason}.`);
    return;
  }
  // The new pause has the default length, whatever grace the earlier completion was given.
  deferChatFinalCompletion(guess, runId);
  console.debug(`[OpenClawRuntime] postponed deferred chat.final completion because ${reason}.`);
}

function cancelCompletion({ ending }: Guess): void {
  clearTimeout(ending.completion?.timer);
  // Setting null matters as much as stopping the timer: the other functions take a completion that
  // is present as one still pending.
  ending.completion = null;
}

export function handleLifecycleEnd(guess: Guess, runId: string): void {
  const { turn, ending } = guess;
  const mayFollow = isWaitingForRecoverableFollowup(guess);
  // When the final message is already here and nothing may follow, the end of a known run makes
  // the rest of the pause needless. Otherwise the fallback timer is set, with the longer delay if
  // a follow-up is expected or a final message ended in tool use.
  if (!mayFollow && ending.completion && turn.knownRunIds.has(runId)) {
    completeDeferredChatFinalNow(guess, runId);
    return;
  }
  const waitsLonger = mayFollow || ending.sawToolUseFinal;
  const delayMs = waitsLonger ? TOOL_USE_FINAL_LIFECYCLE_END_GRACE_MS : CHAT_FINAL_COMPLETION_GRACE_MS;
  scheduleLifecycleEndFallback(guess, runId, delayMs);
}

/** Completes a turn whose run has ended without a final message. */
function scheduleLifecycleEndFallback(guess: Guess, endingRunId: string, delayMs: number): void {
  const { turns, turn, ending } = guess;
  clearTimeout(ending.lifecycleEndFallbackTimer ?? undefined);
  console.debug('[OpenClawRuntime] scheduled lifecycle end fallback for missing chat.final.');
  ending.lifecycleEndFallbackTimer = laterInTurn(turns, turn, delayMs, 'the lifecycle end fallback', () => {
    ending.lifecycleEndFallbackTimer = null;
    if (endingRunId && !turn.knownRunIds.has(endingRunId)) return;
    // Checked when the timer fires and not when it is set, because a final message or a wait for a
    // retry may have begun in between. Each of these has its own way to end the turn.
    if (isWaitingForRecoverableFollowup(guess) || ending.completion) {
      console.debug('[OpenClawRuntime] lifecycle end fallback stayed open while waiting for retry follow-up.');
      return;
    }
    console.log('[OpenClawRuntime] agent lifecycle end fallback completed a turn that missed chat final.');
    endInAnyCase(turns, turn, completeChannelTurnFallback(guess));
  });
}

/**
 * Without a fallback pending this does nothing, so the shown status changes only when a timer was
 * really stopped.
 */
export function cancelLifecycleEndFallback({ turns, turn, ending }: Guess, reason: string): void {
  if (!ending.lifecycleEndFallbackTimer) return;
  clearTimeout(ending.lifecycleEndFallbackTimer);
  ending.lifecycleEndFallbackTimer = null;
  showRunning(turns, turn.sessionId);
  console.debug(`[OpenClawRuntime] canceled lifecycle end fallback because ${reason}.`);
}

/** Completes the turn with the answer from the runtime's history, unless the run looks as if it went on. */
export async function completeChannelTurnFallback(guess: Guess): Promise<void> {
  const { turns, turn, ending } = guess;
  const { sessionId, runId } = turn;
  await catchUpWithHistory(turns, turn, history => takeHistory(guess, history));
  // A completion that became pending during the request will end the turn itself. The check for a
  // follow-up is also why GuessedSettlement clears the waiting state before it calls this for a
  // run that is over.
  if (!isCurrentTurn(turns, turn) || isWaitingForRecoverableFollowup(guess) || ending.completion) return;
  const decision = shouldWaitForLifecycleFallbackContinuation(guess);
  if (decision.wait) {
    // An earlier request for the hint is kept, even if this decision does not ask for one.
    ending.pendingThinkingOnlyHint ||= decision.isUnanswered;
    waitForRecoverableOpenClawRetry(guess, runId, decision);
    console.log(
      '[OpenClawRuntime] lifecycle fallback stayed open after history sync because a retry may follow.',
      `Session ${sessionId}.`,
      `Run ${runId}.`,
      `Reason ${decision.reason}.`,
    );
    return;
  }
  if (hasTurnToolWork(guess)) ending.mayReopen = true;
  completeTurnWithoutFinal(turns, turn);
}

/** Reads the end of the answer from the runtime's history. A failure leaves everything as it is. */
export async function syncFinalAssistantWithHistory(guess: Guess, take = takeHistory): Promise<void> {
  try {
    // `take` runs inside the try block as well, so an error while the history is applied is logged
    // and not thrown.
    take(guess, await readTurnHistory(guess.turns, guess.turn));
  } catch (error) {
    console.warn('[OpenClawRuntime] the final answer could not be read from the history:', error);
  }
}

function takeHistory({ turns, turn, text, ending }: Guess, history: unknown[]): void {
  // An empty list says nothing about this turn, so even the tool work noted earlier is kept.
  if (history.length === 0) return;
  const { hasToolWork, toolResultChars } = inspectCurrentTurnToolWork(history);
  ending.lastHistoryHadToolWork = hasToolWork;
  ending.lastHistoryToolResultCharCount = toolResultChars;
  const answer = extractLastAssistantSegmentInTurn(history);
  if (!answer) return;
  text.currentText = answer;
  adoptAnswer(turns, turn, answer);
}

/**
 * A tool's old failure can arrive as an error after a successful answer. Then the answer counts. Returns false when the
 * error is a real one.
 */
export function completeDeferredFinalOnStaleChatError(guess: Guess, payload: Payload): boolean {
  const { turns, turn, ending } = guess;
  const { sessionId, knownRunIds } = turn;
  // Only a final message that really completes the turn can outweigh an error. With none pending,
  // or with a silent wait, the error is left to the caller.
  if (!ending.completion || ending.completion.isSilent) return false;
  const errorRunId = trimmedText(payload.runId);
  // An error without a run id is taken to belong to this turn, while one that names an unknown run
  // is not.
  if (errorRunId && !knownRunIds.has(errorRunId)) return false;
  if ([...knownRunIds].some(runId => turns.closedRuns.isTerminated(runId))) return false;
  const { runId } = ending.completion;
  const message = isRecord(payload.message) ? extractGatewayMessageText(payload.message) : '';
  const text = trimmedText(payload.errorMessage) || message || 'unknown';
  console.warn(
    '[OpenClawRuntime] ignored a stale chat error after a successful final; completing the deferred final instead.',
    `Session ${sessionId}.`,
    `Run ${errorRunId || runId}.`,
    text.slice(0, 200),
  );
  // The turn completes under the run id of its final message, which may differ from the id that
  // the error carries.
  completeDeferredChatFinalNow(guess, runId);
  return true;
}

/** The turn goes on, so it no longer waits for a retry or for maintenance. */
export function clearContextMaintenanceState(guess: Guess, reason: string): void {
  const { turns, turn, ending } = guess;
  if (isWaitingForRecoverableFollowup(guess)) {
    console.debug(`[OpenClawRuntime] context maintenance ended because ${reason}.`);
  }
  ending.hasContextMaintenanceTool = false;
  ending.pendingRecoverableFollowup = false;
  // This drops the hint as well, so completeDeferred settles whether it is needed before it calls
  // here.
  ending.pendingThinkingOnlyHint = false;
  showContextMaintenance(turns, turn, false);
}

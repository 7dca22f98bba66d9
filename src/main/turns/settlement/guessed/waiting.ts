/*
 * Weighs tool work, maintenance signals, the length of the answer and the size of the tool results
 * into a decision to wait or to finish. A final message is judged directly. A run that ended
 * without one is first checked for tool work and for any text, and only then judged by the same
 * rules. Nothing here changes the turn or starts a timer, so callers must act on the decision
 * themselves.
 */
import { CoworkMessageType } from '@shared/cowork/enums';
import { latestMessages } from '../../messages/rows';
import { type Guess, hasMaintenanceSignal } from './guess';

/** Decides whether a turn is really over: the runtime may repeat a model call, or go on after a short first answer. */

export const CHAT_FINAL_COMPLETION_GRACE_MS = 1_500;
export const TOOL_USE_FINAL_LIFECYCLE_END_GRACE_MS = 5_000;
export const VISIBLE_FINAL_CONTINUATION_GRACE_MS = 15_000;
export const SILENT_MAINTENANCE_FOLLOWUP_GRACE_MS = 15_000;
const VISIBLE_FINAL_LARGE_TOOL_CONFIRMATION_GRACE_MS = 5_000;
export const VISIBLE_FINAL_SHORT_TEXT_CHAR_THRESHOLD = 160;
const VISIBLE_FINAL_TOOL_RESULT_CHAR_THRESHOLD = 20_000;

/**
 * `graceMs` counts in both cases: without a wait it is the ordinary delay before the turn
 * completes.
 */
interface ContinuationDecision {
  wait: boolean;
  reason: string;
  graceMs: number;
}

export function shouldWaitForVisibleFinalContinuation(
  guess: Guess,
  finalText: string,
  { forceForEmptyFinal = false } = {},
): ContinuationDecision {
  const visible = finalText.trim();
  const done = (reason: string) => ({ wait: false, reason, graceMs: CHAT_FINAL_COMPLETION_GRACE_MS });
  const wait = (reason: string, graceMs: number) => ({ wait: true, reason, graceMs });
  if (!visible || !hasTurnToolWork(guess)) return done('not a visible tool final risk');
  // Comes before the checks of length, so even a long answer waits while maintenance is signalled.
  if (hasMaintenanceSignal(guess)) {
    return wait('context maintenance signal is active', VISIBLE_FINAL_CONTINUATION_GRACE_MS);
  }
  if (forceForEmptyFinal) {
    return wait('empty final recovered short history text after tool work', VISIBLE_FINAL_CONTINUATION_GRACE_MS);
  }
  const isShort = visible.length <= VISIBLE_FINAL_SHORT_TEXT_CHAR_THRESHOLD;
  // Both limits are inclusive. 160 characters after 20,000 characters of results wait 5 seconds,
  // while 161 characters, or results of 19,999, complete after 1.5 seconds.
  if (isShort && getTurnToolResultCharCount(guess) >= VISIBLE_FINAL_TOOL_RESULT_CHAR_THRESHOLD) {
    return wait('short visible final followed large tool results', VISIBLE_FINAL_LARGE_TOOL_CONFIRMATION_GRACE_MS);
  }
  return done('visible final does not look recoverable');
}

/** Decides the same for a run that ended without a final message. */
export function shouldWaitForLifecycleFallbackContinuation(
  guess: Guess,
): ContinuationDecision & { isUnanswered: boolean } {
  const { turn, text } = guess;
  if (!hasTurnToolWork(guess)) {
    const reason = 'fallback turn has no tool work';
    return { wait: false, reason, graceMs: CHAT_FINAL_COMPLETION_GRACE_MS, isUnanswered: false };
  }
  // The open segment may be empty after a tool call, and then the whole text last seen still shows
  // that there was an answer.
  const visible = turn.answer.currentAssistantSegmentText.trim() || text.currentText.trim();
  if (!visible) {
    const reason = 'missing chat.final after tool work';
    return { wait: true, reason, graceMs: SILENT_MAINTENANCE_FOLLOWUP_GRACE_MS, isUnanswered: true };
  }
  const { wait, reason, graceMs } = shouldWaitForVisibleFinalContinuation(guess, visible);
  return { wait, reason: `missing chat.final lifecycle fallback: ${reason}`, graceMs, isUnanswered: false };
}

/**
 * Any one source is enough, since the ids, the history and the stored rows may each know of tools
 * that the others missed. The rows are read last, only if the rest found nothing.
 */
export function hasTurnToolWork(guess: Guess): boolean {
  const { turn, ending } = guess;
  return (
    turn.toolUseMessageIdByToolCallId.size > 0 ||
    turn.toolResultMessageIdByToolCallId.size > 0 ||
    ending.lastHistoryHadToolWork ||
    getLocalTurnToolWork(guess).hasToolWork
  );
}

function getTurnToolResultCharCount(guess: Guess): number {
  const { turn, ending } = guess;
  const heard = [...turn.toolResultTextByToolCallId.values()].reduce((sum, { length }) => sum + length, 0);
  // The three sources can count the same results, so the largest is taken and not the sum: 12,000
  // heard and 15,000 stored make 15,000, not 27,000.
  return Math.max(heard, getLocalTurnToolWork(guess).toolResultChars, ending.lastHistoryToolResultCharCount);
}

/** Looks for tool work in the rows stored since the last prompt. */
function getLocalTurnToolWork({ turns, turn }: Guess): { hasToolWork: boolean; toolResultChars: number } {
  const messages = latestMessages(turns, turn.sessionId);
  // Without a prompt in the page the index is -1, so the slice starts at 0 and takes every row.
  const rows = messages.slice(messages.findLastIndex(({ type }) => type === CoworkMessageType.User) + 1);
  const results = rows.filter(({ type }) => type === CoworkMessageType.ToolResult);
  return {
    hasToolWork: results.length > 0 || rows.some(({ type }) => type === CoworkMessageType.ToolUse),
    toolResultChars: results.reduce((sum, { content }) => sum + content.length, 0),
  };
}

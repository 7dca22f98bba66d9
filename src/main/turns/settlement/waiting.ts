/*
 * Reads a turn's settlement flags, tool records and stored rows to decide whether its end can be
 * believed. Each decision carries a reason and a delay, and the fallback for a missing final
 * message adds flags that say what the turn is waiting for. That fallback deals with turns without
 * tools or without text itself and leaves the others to the rules for a visible final. The
 * functions only read the turn, so keeping its flags up to date is left to the callers.
 */
import { CoworkMessageType } from '@shared/cowork/enums';
import type { ActiveTurn } from '../run/activeTurn';
import type { Turns } from '../turns';

/**
 * Whether a turn is really over, where the runtime does not say: it may retry a model call, or go on after a first
 * short answer.
 */

export const CHAT_FINAL_COMPLETION_GRACE_MS = 1_500;
export const TOOL_USE_FINAL_LIFECYCLE_END_GRACE_MS = 5_000;
export const VISIBLE_FINAL_CONTINUATION_GRACE_MS = 15_000;
export const SILENT_MAINTENANCE_FOLLOWUP_GRACE_MS = 15_000;
const VISIBLE_FINAL_LARGE_TOOL_CONFIRMATION_GRACE_MS = 5_000;
export const VISIBLE_FINAL_SHORT_TEXT_CHAR_THRESHOLD = 160;
const VISIBLE_FINAL_TOOL_RESULT_CHAR_THRESHOLD = 20_000;

/**
 * The two optional flags come only from the lifecycle fallback. `graceMs` is set even when `wait`
 * is false, as the short delay before completion.
 */
export interface ContinuationDecision {
  wait: boolean;
  reason: string;
  graceMs: number;
  pendingThinkingOnlyHint?: boolean;
  pendingVisibleFinalContinuation?: boolean;
}

export function isWaitingForRecoverableFollowup({ settlement }: ActiveTurn): boolean {
  // Only an explicit `false` counts as waiting. An unset value does not.
  return hasMaintenanceSignal(settlement) || settlement.finalCompletionFlushOnLifecycleEnd === false;
}

/**
 * The flag for an awaited continuation is among the signals, so a turn with tool work that already
 * waits for one is told to wait again when its visible text is judged anew.
 */
const hasMaintenanceSignal = (settlement: ActiveTurn['settlement']) =>
  Boolean(
    settlement.hasContextCompactionEvent ||
      settlement.hasContextMaintenanceTool ||
      settlement.pendingRecoverableFollowup ||
      settlement.pendingOpenClawRetry ||
      settlement.pendingVisibleFinalContinuation,
  );

/**
 * Falls back to the whole answer when the open segment is blank, and gives an empty string when
 * both are.
 */
export const visibleAnswerOf = ({ answer }: ActiveTurn) =>
  answer.currentAssistantSegmentText.trim() || answer.currentText.trim();

/**
 * The stored rows are searched last, only when neither the recorded ids nor the history has shown
 * a tool.
 */
export function hasTurnToolWork(turns: Turns, turn: ActiveTurn): boolean {
  return (
    turn.toolUseMessageIdByToolCallId.size > 0 ||
    turn.toolResultMessageIdByToolCallId.size > 0 ||
    turn.settlement.lastHistoryHadToolWork === true ||
    getLocalTurnToolWork(turns, turn.sessionId).hasToolWork
  );
}

export function shouldWaitForVisibleFinalContinuation(
  turns: Turns,
  turn: ActiveTurn,
  finalText: string,
  { forceForEmptyFinal = false } = {},
): ContinuationDecision {
  const visible = finalText.trim();
  const done = (reason: string) => ({ wait: false, reason, graceMs: CHAT_FINAL_COMPLETION_GRACE_MS });
  const wait = (reason: string, graceMs: number) => ({ wait: true, reason, graceMs });
  // An answer without tool work is taken as complete, however short it is and whatever the flags
  // say.
  if (!visible || !hasTurnToolWork(turns, turn)) return done('not a visible tool final risk');
  if (hasMaintenanceSignal(turn.settlement)) {
    return wait('context maintenance signal is active', VISIBLE_FINAL_CONTINUATION_GRACE_MS);
  }
  // Text that had to be recovered for an empty final gets the long wait of 15 seconds, whatever
  // the size of the tool results.
  if (forceForEmptyFinal) {
    return wait('empty final recovered short history text after tool work', VISIBLE_FINAL_CONTINUATION_GRACE_MS);
  }
  const isShort = visible.length <= VISIBLE_FINAL_SHORT_TEXT_CHAR_THRESHOLD;
  // An answer of 100 characters after 25,000 characters of results waits 5 seconds, but after
  // 5,000 it completes in 1.5 seconds.
  if (isShort && getTurnToolResultCharCount(turns, turn) >= VISIBLE_FINAL_TOOL_RESULT_CHAR_THRESHOLD) {
    return wait('short visible final followed large tool results', VISIBLE_FINAL_LARGE_TOOL_CONFIRMATION_GRACE_MS);
  }
  return done('visible final does not look recoverable');
}

export function shouldWaitForLifecycleFallbackContinuation(turns: Turns, turn: ActiveTurn): ContinuationDecision {
  if (!hasTurnToolWork(turns, turn)) {
    return { wait: false, reason: 'fallback turn has no tool work', graceMs: CHAT_FINAL_COMPLETION_GRACE_MS };
  }
  const visible = visibleAnswerOf(turn);
  // Tools ran but no text is known, so the turn waits and asks for the hint flag, in case no
  // answer comes.
  if (!visible) {
    return {
      wait: true,
      reason: 'missing chat.final after tool work',
      graceMs: SILENT_MAINTENANCE_FOLLOWUP_GRACE_MS,
      pendingThinkingOnlyHint: true,
    };
  }
  const decision = shouldWaitForVisibleFinalContinuation(turns, turn, visible);
  // A decision to finish is passed on unchanged. Only a wait gets the longer reason and the
  // continuation flag.
  if (!decision.wait) return decision;
  return {
    ...decision,
    reason: `missing chat.final lifecycle fallback: ${decision.reason}`,
    pendingVisibleFinalContinuation: true,
  };
}

function getTurnToolResultCharCount(turns: Turns, turn: ActiveTurn): number {
  const heard = [...turn.toolResultTextByToolCallId.values()].reduce((sum, text) => sum + text.length, 0);
  const { toolResultChars } = getLocalTurnToolWork(turns, turn.sessionId);
  // Takes the largest count because the sources may overlap, and adding them could push small
  // results over the limit. A count missing from the history is taken as 0.
  return Math.max(heard, toolResultChars, turn.settlement.lastHistoryToolResultCharCount ?? 0);
}

/** What the stored rows after the last prompt tell. */
function getLocalTurnToolWork(turns: Turns, sessionId: string): { hasToolWork: boolean; toolResultChars: number } {
  // An unknown session counts as having no rows, and so shows no tool work.
  const messages = turns.store.getSession(sessionId)?.messages ?? [];
  // Starts behind the last prompt, so tools of earlier turns do not count. If there is no prompt,
  // -1 + 1 gives 0 and all rows are taken.
  const rows = messages.slice(messages.findLastIndex(({ type }) => type === CoworkMessageType.User) + 1);
  const results = rows.filter(({ type }) => type === CoworkMessageType.ToolResult);
  return {
    hasToolWork: results.length > 0 || rows.some(({ type }) => type === CoworkMessageType.ToolUse),
    toolResultChars: results.reduce((sum, { content }) => sum + content.length, 0),
  };
}

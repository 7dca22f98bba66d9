/*
 * Turns a run's final message into the stored answer and decides when the turn may end.
 * handleChatFinal picks one of two paths by whether the answer carries a call number. The counted
 * path takes the text as it stands and defers the completion. The guessed path may consult the
 * history, hide a silent reply or reuse a stored row, and then either defers the completion or
 * waits for a continuation. Both finalize the thinking before they touch the answer, and both
 * store a new text through finishAnswer.
 */
import { extractGatewayMessageText } from '@main/sync';
import { isHeartbeatAckText, isSilentReplyText, stripTrailingSilentReplyToken } from '@shared/cowork/internalTraffic';
import { trimmedText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import { resolveAssistantSegmentText, resolveFinalTurnText } from '../answer/answerText';
import { closeAssistantSegment, hideAnswer, openAssistantSegment } from '../answer/segments';
import { toolCallsOf } from '../history/currentTurn';
import { pickPersistedAssistantSegment } from '../messages/reconciliation';
import {
  deleteSilentAssistantMessages,
  removeRedundantFinalPrefixSegment,
  reuseAssistantMessage,
} from '../messages/rows';
import type { ActiveTurn } from '../run/activeTurn';
import { finalizeThinking } from '../thinking/thinking';
import { isCurrentTurn, type Turns } from '../turns';
import { applyUsageMetadataFromFinal, readAnswerCost } from '../usage';
import { deferChatFinalCompletion, waitForRecoverableOpenClawRetry } from './completion';
import { syncFinalAssistantWithHistory } from './finalHistory';
import {
  hasTurnToolWork,
  SILENT_MAINTENANCE_FOLLOWUP_GRACE_MS,
  shouldWaitForVisibleFinalContinuation,
  VISIBLE_FINAL_SHORT_TEXT_CHAR_THRESHOLD,
  visibleAnswerOf,
} from './waiting';

/** The run has given its answer. */
export async function handleChatFinal(turns: Turns, turn: ActiveTurn, payload: Record<string, unknown>): Promise<void> {
  const runId = trimmedText(payload.runId) || turn.runId;
  // The test is for undefined and not for a falsy value, so a call numbered 0 takes the counted
  // path too.
  if (turn.answer.call !== undefined) settleCountedFinal(turns, turn, payload.message, runId);
  else await settleGuessedFinal(turns, turn, payload.message, runId);
}

/** A runtime that counts its model calls means what it says: this is the last word, and the end follows at once. */
function settleCountedFinal(turns: Turns, turn: ActiveTurn, message: unknown, runId: string): void {
  const { answer, settlement } = turn;
  const text = isRecord(message) ? extractGatewayMessageText(message).trim() : visibleAnswerOf(turn);
  // Read before finalizeThinking runs, so the hint below goes by the state in which the final
  // message found the turn.
  const hadThoughts = turn.thinking.messageId !== null;
  finalizeThinking(turns, turn);
  if (!text || isSilent(text)) {
    hideAnswer(turns, turn, text);
    // Only a turn that ends with no text after thoughts or tool use gets the hint. A silent reply
    // has text, so it is hidden without one.
    settlement.pendingThinkingOnlyHint = !text && (hadThoughts || turn.toolUseMessageIdByToolCallId.size > 0);
  } else {
    answer.currentText = text;
    finishAnswer(turns, turn, text, message);
  }
  deferChatFinalCompletion(turns, turn, runId);
}

/** Others may repeat, shorten or continue an answer without saying so. */
async function settleGuessedFinal(turns: Turns, turn: ActiveTurn, message: unknown, runId: string): Promise<void> {
  const { sessionId, answer, settlement } = turn;
  const endedInToolUse = toolCallsOf(message).length > 0;
  if (endedInToolUse) settlement.sawToolUseFinal = true;
  let final = resolveFinalTurnText(turn, message);
  finalizeThinking(turns, turn);

  const hadNoText = !final;
  if (hadNoText && hasTurnToolWork(turns, turn)) {
    await syncFinalAssistantWithHistory(turns, turn).catch(error =>
      console.warn('[OpenClawRuntime] the final answer could not be read from the history:', error),
    );
    // The request may have outlived the turn, and a turn that has been replaced must not be
    // written to or completed.
    if (!isCurrentTurn(turns, turn)) return;
    // The history sync returns nothing and leaves its result in the answer, so the text is read
    // from there. After a failed request this is whatever was known before, and if that is empty
    // the turn waits for a retry.
    final = answer.currentText.trim();
    if (!final) {
      waitForRecoverableOpenClawRetry(turns, turn, runId, {
        reason: 'empty final after tool work',
        graceMs: SILENT_MAINTENANCE_FOLLOWUP_GRACE_MS,
        pendingThinkingOnlyHint: true,
      });
      return;
    }
  }
  if (isSilent(final)) {
    hideAnswer(turns, turn, final);
    deleteSilentAssistantMessages(turns, sessionId);
    deferChatFinalCompletion(turns, turn, runId);
    return;
  }
  const segment = resolveAssistantSegmentText(answer, stripTrailingSilentReplyToken(final));
  const { currentAssistantSegmentText: streamed, hasSeenAgentAssistantStream } = answer;
  const { content } = pickPersistedAssistantSegment(streamed, segment, hasSeenAgentAssistantStream);
  if (content.trim()) {
    // With no open row, a stored row that already holds this content is taken over instead of
    // adding a duplicate. finishAnswer is then skipped, and with it the noting of usage.
    const reused = answer.assistantMessageId ? null : reuseAssistantMessage(turns, turn, content);
    if (reused) answer.lastCommittedAssistantMessageId = reused;
    else finishAnswer(turns, turn, content, message);
    removeRedundantFinalPrefixSegment(turns, sessionId, answer.lastCommittedAssistantMessageId, content);
  }
  const isShort = final.length <= VISIBLE_FINAL_SHORT_TEXT_CHAR_THRESHOLD;
  // hadNoText describes the message as it arrived, even if the history has filled the gap since. A
  // final that stayed empty has length 0 and counts as short, while a long text from the history
  // switches the option off.
  const options = { forceForEmptyFinal: hadNoText && isShort };
  const decision = shouldWaitForVisibleFinalContinuation(turns, turn, final, options);
  if (!decision.wait) return deferChatFinalCompletion(turns, turn, runId, { graceMs: decision.graceMs });
  waitForRecoverableOpenClawRetry(turns, turn, runId, { ...decision, pendingVisibleFinalContinuation: true });
}

/** The answer's row as it stays, with what the answer has cost. */
function finishAnswer(turns: Turns, turn: ActiveTurn, text: string, message: unknown): void {
  const { sessionId, sessionKey, answer } = turn;
  if (!answer.assistantMessageId) {
    const timestamp = isRecord(message) && typeof message.timestamp === 'number' ? message.timestamp : undefined;
    openAssistantSegment(turns, turn, text, timestamp);
  }
  // closeAssistantSegment is given no text, so the final one must be in the answer before the
  // call. The id for the usage is read after it, once the segment is closed.
  answer.currentAssistantSegmentText = text;
  closeAssistantSegment(turns, turn);
  answer.agentAssistantTextLength = 0;
  const messageId = answer.lastCommittedAssistantMessageId;
  applyUsageMetadataFromFinal(turns, sessionId, sessionKey, messageId, readAnswerCost(message)).catch(error =>
    console.warn('[OpenClawRuntime] the usage of an answer could not be noted:', error),
  );
}

const isSilent = (text: string) => isHeartbeatAckText(text) || isSilentReplyText(text);

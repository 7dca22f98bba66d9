/*
 * Settles a turn when its final chat message arrives. It works out the final text, stores it as
 * the last answer row, and then either lets the turn complete after a grace period or holds it
 * open for a retry. An empty final after tool work is first looked up in the history, and a final
 * that only says there is nothing to say is hidden instead of stored. Storing chooses between
 * streamed and final text, reuses a row that already holds it where possible, and at last drops an
 * earlier row that the answer repeats.
 */
import { CoworkMessageType } from '@shared/cowork/enums';
import { isHeartbeatAckText, isSilentReplyText, stripTrailingSilentReplyToken } from '@shared/cowork/internalTraffic';
import { trimmedText } from '@shared/cowork/text';
import { toolCallsOf } from '../../history/currentTurn';
import { finishAnswer } from '../../messages/answerRow';
import { deleteAssistantMessage, finishRow, latestMessages } from '../../messages/rows';
import { finalizeThinking } from '../../thinking/thinking';
import { isCurrentTurn } from '../../turns';
import type { Payload } from '../settlement';
import { resolveAssistantSegmentText, resolveFinalTurnText } from './answerText';
import {
  cancelLifecycleEndFallback,
  deferChatFinalCompletion,
  syncFinalAssistantWithHistory,
  waitForRecoverableOpenClawRetry,
} from './completion';
import type { Guess } from './guess';
import {
  findRedundantFinalPrefixMessageId,
  findReusableCommittedAssistantMessageId,
  findReusableFinalAssistantMessageId,
  pickPersistedAssistantSegment,
} from './reconciliation';
import { commitSegment, hideSilentText } from './streams';
import {
  hasTurnToolWork,
  SILENT_MAINTENANCE_FOLLOWUP_GRACE_MS,
  shouldWaitForVisibleFinalContinuation,
  VISIBLE_FINAL_SHORT_TEXT_CHAR_THRESHOLD,
} from './waiting';

/** A final message. The run may still go on, so the turn's completion waits a little. */
export async function handleChatFinal(guess: Guess, payload: Payload): Promise<void> {
  const { turns, turn, ending } = guess;
  const { message } = payload;
  const runId = trimmedText(payload.runId) || turn.runId;
  cancelLifecycleEndFallback(guess, 'chat final arrived');
  if (toolCallsOf(message).length > 0) ending.sawToolUseFinal = true;
  let final = resolveFinalTurnText(guess, message);
  finalizeThinking(turns, turn);

  // Noted before the history sync can fill `final`, because a short text recovered that way makes
  // the turn wait for more.
  const hadNoText = !final;
  if (hadNoText && hasTurnToolWork(guess)) {
    await syncFinalAssistantWithHistory(guess);
    // The sync is awaited, so the turn may have stopped being the current one meanwhile, and
    // nothing more may be written for it.
    if (!isCurrentTurn(turns, turn)) return;
    // The sync leaves what it found in the shared text state, not in a return value.
    final = guess.text.currentText.trim();
    if (!final) {
      ending.pendingThinkingOnlyHint = true;
      const wait = { reason: 'empty final after tool work', graceMs: SILENT_MAINTENANCE_FOLLOWUP_GRACE_MS };
      return waitForRecoverableOpenClawRetry(guess, runId, wait);
    }
  }
  // Checked before anything is stored, so that a silent reply never becomes the last segment.
  if (isHeartbeatAckText(final) || isSilentReplyText(final)) {
    hideSilentText(guess, final);
    deleteSilentAssistantMessages(guess);
    return deferChatFinalCompletion(guess, runId);
  }
  storeFinalSegment(guess, final, message);
  const isShort = final.length <= VISIBLE_FINAL_SHORT_TEXT_CHAR_THRESHOLD;
  // A text of up to 160 characters recovered from the history forces a wait. A final that is still
  // empty does not, since the decision turns down blank text first.
  const decision = shouldWaitForVisibleFinalContinuation(guess, final, { forceForEmptyFinal: hadNoText && isShort });
  if (decision.wait) waitForRecoverableOpenClawRetry(guess, runId, decision);
  else deferChatFinalCompletion(guess, runId, decision);
}

/** Writes the last segment, unless a stored row holds the same text already. */
function storeFinalSegment(guess: Guess, final: string, message: unknown): void {
  const { turns, turn, text } = guess;
  const { answer } = turn;
  const segment = resolveAssistantSegmentText(text, stripTrailingSilentReplyToken(final));
  const streamed = answer.currentAssistantSegmentText;
  const { content } = pickPersistedAssistantSegment(streamed, segment, text.hasSeenAgentAssistantStream);
  if (!content.trim()) return;
  // An open row is finished in place. Only without one can the text already stand in a closed row.
  const reused = answer.assistantMessageId ? null : reuseAssistantMessage(guess, content);
  if (reused) {
    answer.lastCommittedAssistantMessageId = reused;
  } else {
    finishAnswer(turns, turn, content, message);
    commitSegment(guess, content);
    // The next segment's length is measured from zero, not against this one.
    text.agentAssistantTextLength = 0;
  }
  removeRedundantFinalPrefixSegment(guess, content);
}

function reuseAssistantMessage({ turns, turn }: Guess, content: string): string | null {
  const { sessionId, answer } = turn;
  const messages = latestMessages(turns, sessionId);
  // The row known by its id goes first, and the search by position among the newest rows is only
  // the fallback.
  const found =
    findReusableCommittedAssistantMessageId(messages, answer.lastCommittedAssistantMessageId, content) ??
    findReusableFinalAssistantMessageId(messages, content);
  if (found) finishRow(turns, sessionId, found, content);
  return found;
}

function removeRedundantFinalPrefixSegment({ turns, turn }: Guess, finalText: string): void {
  const { sessionId, answer } = turn;
  // After a reuse this is the id recorded just before, so the search covers only rows older than
  // the answer.
  const finalMessageId = answer.lastCommittedAssistantMessageId;
  const found = findRedundantFinalPrefixMessageId(latestMessages(turns, sessionId), finalMessageId, finalText);
  if (!found) return;
  console.log('[OpenClawRuntime] removing redundant assistant prefix segment before final.', {
    sessionId,
    messageId: found,
    finalMessageId: finalMessageId ?? 'pending',
  });
  deleteAssistantMessage(turns, sessionId, found);
}

/** Deletes rows that say nothing but that there is nothing to say. */
function deleteSilentAssistantMessages({ turns, turn: { sessionId } }: Guess): void {
  for (const { id, type, content } of latestMessages(turns, sessionId)) {
    if (type !== CoworkMessageType.Assistant || !isSilentReplyText(content)) continue;
    deleteAssistantMessage(turns, sessionId, id);
  }
}

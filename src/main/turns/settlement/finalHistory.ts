/*
 * Reads the runtime's latest messages and fills in the answer of a turn from them. It first makes
 * sure that the turn is still current and that the messages reach back to its question, then notes
 * the tool work and takes the last assistant text. That text goes into the open row, or into a new
 * one unless the last stored row already has it.
 */
import { extractGatewayHistoryEntries, reachesQuestion } from '@main/sync';
import { CoworkMessageType } from '@shared/cowork/enums';
import { closeAssistantSegment, openAssistantSegment } from '../answer/segments';
import { extractLastAssistantSegmentInTurn, inspectCurrentTurnToolWork } from '../history';
import type { ActiveTurn } from '../run/activeTurn';
import { isCurrentTurn, type Turns } from '../turns';

const HISTORY_LIMIT = 50;
const HISTORY_TIMEOUT_MS = 5_000;

/** Completes the turn's answer from the runtime's history, when its events did not bring it whole. */
export async function syncFinalAssistantWithHistory(turns: Turns, turn: ActiveTurn): Promise<void> {
  const { sessionId, sessionKey, settlement, answer } = turn;
  const reply = await turns.link
    .requireGatewayClient()
    .request<{ messages?: unknown }>(
      'chat.history',
      { sessionKey, limit: HISTORY_LIMIT },
      { timeoutMs: HISTORY_TIMEOUT_MS },
    );
  const history = Array.isArray(reply?.messages) ? reply.messages : [];
  const prompt = turns.store.getSession(sessionId)?.messages.findLast(({ type }) => type === CoworkMessageType.User);
  if (!isCurrentTurn(turns, turn)) return;
  if (prompt && !reachesQuestion(extractGatewayHistoryEntries(history), prompt)) return;
  const { hasToolWork, toolResultChars } = inspectCurrentTurnToolWork(history);
  // Noted before the text is looked for, so the tool work is known even when the history has no
  // answer yet.
  settlement.lastHistoryHadToolWork = hasToolWork;
  settlement.lastHistoryToolResultCharCount = toolResultChars;

  const text = extractLastAssistantSegmentInTurn(history);
  if (!text) return;
  // Where model calls are counted, a text that does not go on belongs to another call, whose beginning went unheard.
  if (answer.call !== undefined && !text.startsWith(answer.currentAssistantSegmentText.trim())) {
    closeAssistantSegment(turns, turn);
  }
  answer.currentText = text;
  if (answer.assistantMessageId) answer.currentAssistantSegmentText = text;
  else if (!isStoredAlready(turns, turn, text)) openAssistantSegment(turns, turn, text);
}

function isStoredAlready(turns: Turns, { sessionId, answer }: ActiveTurn, text: string): boolean {
  const messageId = answer.lastCommittedAssistantMessageId;
  return !!messageId && turns.store.getMessage(sessionId, messageId)?.content.trim() === text;
}

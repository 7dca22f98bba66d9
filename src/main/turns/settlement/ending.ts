/*
 * Ends a turn as completed and, where the events left a gap, fetches the runtime's history for it.
 * catchUpWithHistory either hands the checked list from readTurnHistory to the caller's callback
 * or leaves the session to the history sync. adoptAnswer puts a text found that way into the open
 * row or into a new one. These functions share the turn's answer state, so a caller applies the
 * history first and completes the turn afterwards.
 */
import { extractGatewayHistoryEntries, reachesQuestion } from '@main/sync';
import { CoworkMessageType, CoworkSessionStatus } from '@shared/cowork/enums';
import { isManagedSessionKey } from '@shared/cowork/sessionKeys';
import { openAssistantSegment } from '../messages/answerRow';
import { addRow, resolveAssistantMessageIdForUsage } from '../messages/rows';
import type { ActiveTurn } from '../run/activeTurn';
import { endTurn } from '../run/endTurn';
import { t } from '../texts';
import { emit, isCurrentTurn, type Turns } from '../turns';
import { syncUsageMetadata } from '../usage';

const HISTORY_LIMIT = 50;
const HISTORY_TIMEOUT_MS = 5_000;

export function completeTurn(turns: Turns, { sessionId }: ActiveTurn, runId: string, before = () => {}): void {
  endTurn(turns, sessionId, {
    status: CoworkSessionStatus.Completed,
    before,
    tell: () => emit(turns.events, 'complete', sessionId, runId),
  });
}

/** Completes a turn whose final message never came. What the answer has cost is read from the history as well. */
export function completeTurnWithoutFinal(turns: Turns, turn: ActiveTurn): void {
  const { sessionId, sessionKey, runId, answer } = turn;
  // The row that is still open comes first, then the last one stored. The id is resolved before
  // the turn ends, while the usage is read afterwards and not awaited, so it does not hold up the
  // completion.
  const preferred = answer.assistantMessageId ?? answer.lastCommittedAssistantMessageId;
  const messageId = resolveAssistantMessageIdForUsage(turns, sessionId, preferred);
  completeTurn(turns, turn, runId);
  if (messageId) void syncUsageMetadata(turns, sessionId, sessionKey, messageId);
}

export function addThinkingOnlyHint(turns: Turns, { sessionId }: ActiveTurn): void {
  addRow(turns, sessionId, CoworkMessageType.System, t('taskThinkingOnly'));
  console.warn('[OpenClawRuntime] a turn ended without an answer in session', sessionId);
}

/** Reads what the events did not bring. `take` gets the history of a session that this program has made. */
export async function catchUpWithHistory(
  turns: Turns,
  turn: ActiveTurn,
  take: (history: unknown[]) => void,
): Promise<void> {
  const { sessionId, sessionKey } = turn;
  try {
    if (isManagedSessionKey(sessionKey)) take(await readTurnHistory(turns, turn));
    else await turns.historySync.syncSessionHistoryFromGateway(sessionId, sessionKey);
  } catch (error) {
    // An error from the request or from `take` stops here, so the caller goes on with what the
    // turn already has.
    console.warn('[OpenClawRuntime] fallback final sync failed:', error);
  }
}

/** The runtime's latest messages; an empty list when they do not reach back to this turn's question. */
export async function readTurnHistory(turns: Turns, turn: ActiveTurn): Promise<unknown[]> {
  const reply = await turns.link
    .requireGatewayClient()
    .request<{ messages?: unknown }>(
      'chat.history',
      { sessionKey: turn.sessionKey, limit: HISTORY_LIMIT },
      { timeoutMs: HISTORY_TIMEOUT_MS },
    );
  const history = Array.isArray(reply?.messages) ? reply.messages : [];
  const messages = turns.store.getSession(turn.sessionId)?.messages;
  const prompt = messages?.findLast(({ type }) => type === CoworkMessageType.User);
  const isOfThisTurn = !prompt || reachesQuestion(extractGatewayHistoryEntries(history), prompt);
  // The turn is checked again because another may have replaced it during the request. Without a
  // stored question the reach check is skipped.
  return isOfThisTurn && isCurrentTurn(turns, turn) ? history : [];
}

/** Takes over the answer that the history has. */
export function adoptAnswer(turns: Turns, turn: ActiveTurn, text: string): void {
  const { sessionId, answer } = turn;
  const lastId = answer.lastCommittedAssistantMessageId;
  if (answer.assistantMessageId) answer.currentAssistantSegmentText = text;
  else if (!lastId || turns.store.getMessage(sessionId, lastId)?.content.trim() !== text) {
    openAssistantSegment(turns, turn, text);
  }
}

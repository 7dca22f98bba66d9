import { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkMessageMetadata } from '@shared/cowork/records';
import { FINAL, finishRow, STREAMING } from '../messages/rows';
import type { ActiveTurn } from '../run/activeTurn';
import { emit, type Turns } from '../turns';
import { buildAnchoredThinkingKey } from './blocks';
import { logThinkingDiagnostic } from './diagnostics';

const STREAMING_THOUGHT: CoworkMessageMetadata = { isThinking: true, ...STREAMING };
const FINAL_THOUGHT: CoworkMessageMetadata = { isThinking: true, ...FINAL };

/** Shows the whole text of the open thought so far. */
export function showThinking(turns: Turns, turn: ActiveTurn, text: string): void {
  if (!text || text === turn.thinking.currentText) return;
  turn.thinking.currentText = text;
  syncThinking(turns, turn);
}

/**
 * Writes the current thought to its row. A new row is placed before the answer that is already streaming. It is final
 * then, because windows show the text of a streaming thought, and the answer below would move while one reads it.
 */
export function syncThinking(turns: Turns, turn: ActiveTurn): void {
  const { sessionId, thinking } = turn;
  const { messageId, currentText: content } = thinking;
  if (!content) return;
  const before = turn.answer.assistantMessageId ?? undefined;
  const metadata = before ? FINAL_THOUGHT : STREAMING_THOUGHT;
  if (messageId) {
    turns.throttle.throttledEmitMessageUpdate(sessionId, messageId, content);
    turns.throttle.throttledStoreUpdateMessage(sessionId, messageId, content, metadata);
    logThinkingDiagnostic('thinking-message-update', { sessionId, messageId, chars: content.length });
    return;
  }
  const row = { type: CoworkMessageType.Assistant, content, metadata };
  const message = before
    ? turns.store.insertMessageBeforeId(sessionId, before, row)
    : turns.store.addMessage(sessionId, row);
  thinking.messageId = message.id;
  emit(turns.events, 'message', sessionId, message, before);
  const toolMessages = turn.toolUseMessageIdByToolCallId.size;
  logThinkingDiagnostic('thinking-message-create', { sessionId, chars: content.length, before, toolMessages });
}

/** Makes the open thought final and returns the id of its row. */
export function finalizeThinking(turns: Turns, turn: ActiveTurn): string | undefined {
  const { sessionId, thinking } = turn;
  const { messageId, currentText: content } = thinking;
  if (!messageId) return undefined;
  const toolMessages = turn.toolUseMessageIdByToolCallId.size;
  logThinkingDiagnostic('thinking-message-finalize', { sessionId, messageId, chars: content.length, toolMessages });
  foldThinking(turns, turn);
  thinking.messageId = null;
  thinking.currentText = '';
  return messageId;
}

/** Makes the row of the open thought final when the answer begins. What the same model call thinks later goes into it. */
export function foldThinking(turns: Turns, { sessionId, thinking }: ActiveTurn): void {
  const { messageId, currentText } = thinking;
  if (!messageId) return;
  const stored = turns.store.getMessage(sessionId, messageId);
  if (stored?.metadata?.isFinal && stored.content === currentText) return;
  finishRow(turns, sessionId, messageId, currentText, { ...stored?.metadata, ...FINAL_THOUGHT });
}

export function finalizeThinkingBeforeTool(turns: Turns, turn: ActiveTurn, toolCallId?: string): void {
  const { sessionId, thinking } = turn;
  logThinkingDiagnostic('tool-boundary-split', {
    sessionId,
    assistantMessage: turn.answer.assistantMessageId,
    thinkingMessage: thinking.messageId,
    thinkingChars: thinking.currentText.length,
  });
  const closed = finalizeThinking(turns, turn);
  if (closed && toolCallId) thinking.messageIdByKey.set(buildAnchoredThinkingKey(toolCallId), closed);
}

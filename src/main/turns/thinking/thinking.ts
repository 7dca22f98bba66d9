import { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkMessageMetadata } from '@shared/cowork/records';
import type { ActiveTurn } from '../run/activeTurn';
import { emit, type Turns } from '../turns';
import { buildAnchoredThinkingKey } from './blocks';
import { logThinkingDiagnostic } from './diagnostics';

const STREAMING: CoworkMessageMetadata = { isThinking: true, isStreaming: true, isFinal: false };

/** Shows the whole text of the open thought so far. */
export function showThinking(turns: Turns, turn: ActiveTurn, text: string): void {
  if (!text || text === turn.thinking.currentText) return;
  turn.thinking.currentText = text;
  syncThinking(turns, turn);
}

/** Writes the current thought to its row. A new row is placed before the answer that is already streaming. */
export function syncThinking(turns: Turns, turn: ActiveTurn): void {
  const { sessionId, thinking } = turn;
  const { messageId, currentText: content } = thinking;
  if (!content) return;
  if (messageId) {
    turns.throttle.throttledStoreUpdateMessage(sessionId, messageId, content, STREAMING);
    turns.throttle.throttledEmitMessageUpdate(sessionId, messageId, content);
    logThinkingDiagnostic('thinking-message-update', { sessionId, messageId, chars: content.length });
    return;
  }
  const before = turn.answer.assistantMessageId ?? undefined;
  const row = { type: CoworkMessageType.Assistant, content, metadata: STREAMING };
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
  turns.throttle.forget(messageId);
  const toolMessages = turn.toolUseMessageIdByToolCallId.size;
  logThinkingDiagnostic('thinking-message-finalize', { sessionId, messageId, chars: content.length, toolMessages });
  const stored = turns.store.getMessage(sessionId, messageId);
  const metadata = { ...stored?.metadata, isThinking: true, isStreaming: false, isFinal: true };
  turns.store.updateMessage(sessionId, messageId, { ...(content && { content }), metadata });
  thinking.messageId = null;
  thinking.currentText = '';
  if (content) emit(turns.events, 'messageUpdate', sessionId, messageId, content, metadata);
  return messageId;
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

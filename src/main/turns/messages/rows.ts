/*
 * Adds, finishes and deletes the rows of a conversation, in the store and through events to the
 * listeners. A turn holds the ids of its open rows and their text so far, and a row counts as
 * streaming as long as the turn holds its id. Final writes go through the throttle, which first
 * drops delayed updates that would bring back older text.
 */
import { CoworkMessageType } from '@shared/cowork/enums';
import { isSilentReplyText } from '@shared/cowork/internalTraffic';
import type { CoworkMessage, CoworkMessageMetadata } from '@shared/cowork/records';
import { hasText } from '@shared/cowork/text';
import { resolveCurrentModelForSession } from '../model/modelSync';
import type { ActiveTurn } from '../run/activeTurn';
import { notifySessionsChanged } from '../sessions/broadcasts';
import { emit, type Turns } from '../turns';

export const STREAMING: CoworkMessageMetadata = { isStreaming: true, isFinal: false };
export const FINAL: CoworkMessageMetadata = { isStreaming: false, isFinal: true };

export function addRow(
  turns: Turns,
  sessionId: string,
  type: CoworkMessageType,
  content: string,
  metadata?: CoworkMessageMetadata,
  timestamp?: number,
): CoworkMessage {
  // The store comes first, because the event carries the message that it returns.
  const message = turns.store.addMessage(sessionId, { type, content, metadata }, timestamp);
  emit(turns.events, 'message', sessionId, message);
  return message;
}

/** Writes the final text of a row, and cancels its delayed updates. */
export function finishRow(
  turns: Turns,
  sessionId: string,
  messageId: string,
  content: string,
  metadata: CoworkMessageMetadata = FINAL,
): void {
  // A full disk does not throw here: the throttle repeats the write later, and the event below
  // goes out meanwhile. Other errors do throw, and then no event is sent.
  turns.throttle.writeFinal(sessionId, messageId, content, metadata);
  emit(turns.events, 'messageUpdate', sessionId, messageId, content, metadata);
}

/** Returns whether the session's turn still writes to the row. */
export function isStreamingRow(turns: Turns, sessionId: string, messageId: string): boolean {
  const turn = turns.activeTurns.get(sessionId);
  if (!turn) return false;
  // A tool call that has no row yet gives undefined, which matches no id.
  const toolRows = [...turn.streamingToolCallIds].map(id => turn.toolResultMessageIdByToolCallId.get(id));
  return [turn.answer.assistantMessageId, turn.thinking.messageId, ...toolRows].includes(messageId);
}

/** Makes all open rows of a turn final, with the text that has arrived so far. */
export function finalizeStreamingMessages(turns: Turns, turn: ActiveTurn): void {
  const { sessionId, answer, thinking } = turn;
  const { messageId } = thinking;
  const { assistantMessageId } = answer;
  if (messageId || assistantMessageId) {
    // Looked up only for thinking and answer rows. Tool rows are finished without a model.
    const model = turn.model || resolveCurrentModelForSession(turns, sessionId);
    finalizeStoppedStreamingMessage(turns, sessionId, messageId, thinking.currentText, model);
    finalizeStoppedStreamingMessage(turns, sessionId, assistantMessageId, answer.currentAssistantSegmentText, model);
  }
  for (const toolCallId of turn.streamingToolCallIds) {
    const output = turn.toolResultTextByToolCallId.get(toolCallId) ?? '';
    const rowId = turn.toolResultMessageIdByToolCallId.get(toolCallId) ?? null;
    finalizeStoppedStreamingMessage(turns, sessionId, rowId, output);
  }
  // Reached only if no write has thrown, so after an error the ids are still there for another
  // try. Once they are cleared, `isStreamingRow` is false for these rows and a second call finds
  // nothing to finish.
  thinking.messageId = null;
  answer.assistantMessageId = null;
  turn.streamingToolCallIds.clear();
}

function finalizeStoppedStreamingMessage(
  turns: Turns,
  sessionId: string,
  messageId: string | null,
  text: string,
  model?: string,
): void {
  if (!messageId) return;
  // Comes before the lookup, so that a row that is no longer stored loses its timers too.
  turns.throttle.forget(messageId);
  const stored = turns.store.getMessage(sessionId, messageId);
  if (!stored) return;
  const storedModel = stored.metadata?.model;
  // `FINAL` is spread last, so it overrides a stored `isStreaming: true`, while other fields
  // survive.
  const metadata: CoworkMessageMetadata = { ...stored.metadata, ...FINAL };
  if (!hasText(storedModel) && model) metadata.model = model;
  // Empty text does not wipe a row: a tool call without output so far keeps the content that is
  // stored.
  const content = text || stored.content;
  finishRow(turns, sessionId, messageId, content, metadata);
  console.debug('[OpenClawRuntime] finalized stopped streaming message for session', {
    sessionId,
    messageId,
    model: metadata.model ?? 'none',
  });
}

export function deleteAssistantMessage(turns: Turns, sessionId: string, messageId: string): void {
  // A delayed update left running would still announce text for the deleted row.
  turns.throttle.forget(messageId);
  turns.store.deleteMessage(sessionId, messageId);
  notifySessionsChanged(turns, sessionId);
}

/** Returns the row that shows the answer's usage: the preferred one if it is visible, else the newest. */
export function resolveAssistantMessageIdForUsage(
  turns: Turns,
  sessionId: string,
  preferredMessageId?: string | null,
): string | undefined {
  const preferred = preferredMessageId && turns.store.getMessage(sessionId, preferredMessageId);
  if (preferred && isVisibleAssistantMessage(preferred)) return preferred.id;
  // The preferred row is looked up by id, but this search covers only the latest page. With the
  // rows 'Hi', a tool result and a silent reply it returns the id of 'Hi', and without a visible
  // answer undefined.
  return latestMessages(turns, sessionId).findLast(isVisibleAssistantMessage)?.id;
}

const isVisibleAssistantMessage = ({ type, content }: CoworkMessage) =>
  type === CoworkMessageType.Assistant && !isSilentReplyText(content);

/** Returns the latest page of the session's messages, oldest first. */
export const latestMessages = (turns: Turns, sessionId: string) => turns.store.getSession(sessionId)?.messages ?? [];

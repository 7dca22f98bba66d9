import { CoworkMessageType } from '@shared/cowork/enums';
import { isRecord } from '@shared/json';
import { addRow, deleteAssistantMessage, finishRow, STREAMING } from '../messages/rows';
import type { ActiveTurn } from '../run/activeTurn';
import { finalizeThinking, finalizeThinkingBeforeTool } from '../thinking/thinking';
import type { Turns } from '../turns';

/**
 * A new number is a new model call: its answer gets a row of its own. A call that is repeated keeps its number, and its
 * text takes the place of the broken one's.
 */
export function enterModelCall(turns: Turns, turn: ActiveTurn, data: unknown): void {
  const call = isRecord(data) && typeof data.call === 'number' ? data.call : undefined;
  const { answer } = turn;
  if (call === undefined || call === answer.call) return;
  if (answer.call !== undefined) {
    finalizeThinking(turns, turn);
    closeAssistantSegment(turns, turn);
    answer.currentText = '';
  }
  answer.call = call;
}

/** Closes what the model has said before the row of its tool call, or before it begins anew. */
export function splitAssistantSegmentBeforeTool(turns: Turns, turn: ActiveTurn, toolCallId?: string): void {
  finalizeThinkingBeforeTool(turns, turn, toolCallId);
  closeAssistantSegment(turns, turn);
  turn.answer.agentAssistantTextLength = 0;
}

export function closeAssistantSegment(turns: Turns, turn: ActiveTurn): void {
  const { answer, sessionId } = turn;
  const messageId = answer.assistantMessageId;
  if (!messageId) return;
  const text = answer.currentAssistantSegmentText;
  // First: a row that could not be written stays open, and the end of the turn tries again.
  finishRow(turns, sessionId, messageId, text);
  answer.assistantMessageId = null;
  answer.currentAssistantSegmentText = '';
  answer.hasSeenAgentAssistantStream = false;
  answer.lastCommittedAssistantMessageId = messageId;
  // Only where model calls have no numbers is a later text compared with the earlier ones.
  if (answer.call === undefined) answer.committedAssistantText += text.trim();
}

/** Opens a row for the segment. */
export function openAssistantSegment(turns: Turns, turn: ActiveTurn, text: string, timestamp?: number): void {
  const { id } = addRow(turns, turn.sessionId, CoworkMessageType.Assistant, text, STREAMING, timestamp);
  turn.answer.assistantMessageId = id;
  turn.answer.currentAssistantSegmentText = text;
}

export function hideAnswer(turns: Turns, turn: ActiveTurn, text: string): void {
  const { answer, sessionId } = turn;
  answer.currentText = text;
  answer.currentAssistantSegmentText = '';
  if (!answer.assistantMessageId) return;
  deleteAssistantMessage(turns, sessionId, answer.assistantMessageId);
  answer.assistantMessageId = null;
}

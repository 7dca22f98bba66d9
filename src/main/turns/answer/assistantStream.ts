import { extractOpenClawAssistantStreamParts } from '@main/sync';
import { CoworkMessageType } from '@shared/cowork/enums';
import {
  isHeartbeatAckText,
  isSilentReplyPrefixText,
  isSilentReplyText,
  stripTrailingSilentReplyTail,
} from '@shared/cowork/internalTraffic';
import { isRecord } from '@shared/json';
import { clearContextMaintenanceState } from '../compaction';
import { addRow, deleteAssistantMessage, finishRow, STREAMING } from '../messages/rows';
import type { ActiveTurn, AnswerState } from '../run/activeTurn';
import { resolveTurnForEvent } from '../run/runTurns';
import { logFirstResponseTiming } from '../run/timing';
import { postponeChatFinalCompletion } from '../settlement/completion';
import { finalizeThinking, finalizeThinkingBeforeTool, syncThinking } from '../thinking/thinking';
import type { Turns } from '../turns';
import { isSignificantAssistantStreamReset, resolveAssistantSegmentText } from './answerText';

/** Nothing for the user: an acknowledgement of the runtime, or the beginning of one that is still being written. */
export const isSilentText = (text: string) =>
  isHeartbeatAckText(text) || isSilentReplyText(text) || isSilentReplyPrefixText(text);

/** The answer as the model writes it. Each event carries its whole text so far. */
export function processAgentAssistantText(turns: Turns, payload: unknown): void {
  if (!isRecord(payload) || payload.stream !== 'assistant') return;
  const { text, thinking } = readAssistantStream(payload);
  const turn = resolveTurnForEvent(turns, payload);
  if (!turn) {
    if (text) console.debug('[OpenClawRuntime] skipped assistant text without a turn.');
    return;
  }
  enterModelCall(turns, turn, payload.data);
  if (thinking && thinking !== turn.thinking.currentText) {
    turn.thinking.currentText = thinking;
    syncThinking(turns, turn);
  }
  if (!text) return;
  if (isHidden(turn.answer, text)) return void hideAnswer(turns, turn, text);

  postponeChatFinalCompletion(turns, turn, 'assistant text continued');
  clearContextMaintenanceState(turns, turn, 'assistant text continued');
  takeAssistantText(turns, turn, text, messageTime(payload));
}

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
  answer.assistantMessageId = null;
  answer.currentAssistantSegmentText = '';
  answer.hasSeenAgentAssistantStream = false;
  answer.lastCommittedAssistantMessageId = messageId;
  // Only where model calls have no numbers is a later text compared with the earlier ones.
  if (answer.call === undefined) answer.committedAssistantText += text.trim();
  finishRow(turns, sessionId, messageId, text);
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

export function messageTime(payload: Record<string, unknown>): number | undefined {
  const timestamp = isRecord(payload.message) ? payload.message.timestamp : undefined;
  return typeof timestamp === 'number' ? timestamp : undefined;
}

function takeAssistantText(turns: Turns, turn: ActiveTurn, text: string, timestamp?: number): void {
  const { answer, sessionId } = turn;
  const isCounted = answer.call !== undefined;
  if (!isCounted && answer.assistantMessageId) {
    const seen = answer.agentAssistantTextLength;
    if (isSignificantAssistantStreamReset(seen, text.length)) {
      console.log(`[Debug:textReset] detected: ${seen} to ${text.length} characters in session ${sessionId}`);
      splitAssistantSegmentBeforeTool(turns, turn);
    }
  }
  answer.agentAssistantTextLength = Math.max(answer.agentAssistantTextLength, text.length);
  answer.hasSeenAgentAssistantStream = true;
  answer.currentText = text;
  const segment = isCounted ? text : resolveAssistantSegmentText(answer, stripTrailingSilentReplyTail(text));
  answer.currentAssistantSegmentText = segment;
  if (!segment) return;
  logFirstResponseTiming(turn, 'agent', segment.length);
  const { assistantMessageId } = answer;
  if (!assistantMessageId) return void openAssistantSegment(turns, turn, segment, timestamp);
  turns.throttle.throttledStoreUpdateMessage(sessionId, assistantMessageId, segment, STREAMING);
  turns.throttle.throttledEmitMessageUpdate(sessionId, assistantMessageId, segment);
}

/** A runtime that counts its calls sends whole words: "NO" is an answer there. */
const isHidden = ({ call }: AnswerState, text: string) =>
  call === undefined ? isSilentText(text) : isHeartbeatAckText(text) || isSilentReplyText(text);

function readAssistantStream(payload: Record<string, unknown>): { text: string; thinking: string } {
  const { data } = payload;
  const read = extractOpenClawAssistantStreamParts(isRecord(data) ? data : payload);
  return read.text || read.thinking ? read : extractOpenClawAssistantStreamParts(payload);
}

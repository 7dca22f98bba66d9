import { CoworkMessageType } from '@shared/cowork/enums';
import { isRecord } from '@shared/json';
import { ensurePlanModeProposedPlanBlock, isPlanModeResponseComplete } from '../planMode/plan';
import type { ActiveTurn } from '../run/activeTurn';
import { logFirstResponseTiming } from '../run/timing';
import { foldThinking } from '../thinking/thinking';
import type { Turns } from '../turns';
import { applyUsageMetadataFromFinal, readAnswerCost } from '../usage';
import { addRow, deleteAssistantMessage, finishRow, STREAMING } from './rows';

/** Shows the text of the open segment so far. */
export function showAnswer(turns: Turns, turn: ActiveTurn, text: string, timestamp?: number): void {
  const { answer, sessionId } = turn;
  logFirstResponseTiming(turn, 'agent', text.length);
  answer.currentAssistantSegmentText = text;
  const { assistantMessageId } = answer;
  if (!assistantMessageId) return void openAssistantSegment(turns, turn, text, timestamp);
  // Shown first, because a full disk refuses the write.
  turns.throttle.throttledEmitMessageUpdate(sessionId, assistantMessageId, text);
  turns.throttle.throttledStoreUpdateMessage(sessionId, assistantMessageId, text, STREAMING);
}

export function openAssistantSegment(turns: Turns, turn: ActiveTurn, text: string, timestamp?: number): void {
  foldThinking(turns, turn);
  const { id } = addRow(turns, turn.sessionId, CoworkMessageType.Assistant, text, STREAMING, timestamp);
  turn.answer.assistantMessageId = id;
  turn.answer.currentAssistantSegmentText = text;
}

/** Makes the open segment's row final and returns its text. What the model says next begins another row. */
export function closeAssistantSegment(turns: Turns, { answer, sessionId }: ActiveTurn): string {
  const { assistantMessageId, currentAssistantSegmentText: text } = answer;
  if (!assistantMessageId) return '';
  // Written first: a row that the database refuses stays open, and the end of the turn tries again.
  finishRow(turns, sessionId, assistantMessageId, text);
  answer.assistantMessageId = null;
  answer.currentAssistantSegmentText = '';
  answer.lastCommittedAssistantMessageId = assistantMessageId;
  return text;
}

/** Removes the open segment, because its text is not meant for the user. */
export function hideAnswer(turns: Turns, { answer, sessionId }: ActiveTurn): void {
  answer.currentAssistantSegmentText = '';
  if (!answer.assistantMessageId) return;
  deleteAssistantMessage(turns, sessionId, answer.assistantMessageId);
  answer.assistantMessageId = null;
}

/** Stores the final text of the answer, and what the answer has cost. */
export function finishAnswer(turns: Turns, turn: ActiveTurn, final: string, message: unknown): void {
  const { sessionId, sessionKey, answer, planMode } = turn;
  const text = planMode && isPlanModeResponseComplete(final) ? ensurePlanModeProposedPlanBlock(final) : final;
  if (!answer.assistantMessageId) openAssistantSegment(turns, turn, text, timestampOf(message));
  answer.currentAssistantSegmentText = text;
  closeAssistantSegment(turns, turn);
  const messageId = answer.lastCommittedAssistantMessageId;
  applyUsageMetadataFromFinal(turns, sessionId, sessionKey, messageId, readAnswerCost(message)).catch(error =>
    console.warn('[OpenClawRuntime] the usage of an answer could not be noted:', error),
  );
}

export const timestampOf = (message: unknown) =>
  isRecord(message) && typeof message.timestamp === 'number' ? message.timestamp : undefined;

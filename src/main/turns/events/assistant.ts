/*
 * Takes one event of the assistant stream and brings the turn's thoughts and answer up to date. It
 * reads text and thoughts, finds the turn, syncs changed thoughts, and then either hides the
 * answer or writes it to the open segment. Whether answer.call is defined separates two ways of
 * working: with counted calls the text is the segment as it stands, otherwise a restart is
 * recognised by length and the segment is worked out from the whole answer.
 */
import { extractOpenClawAssistantStreamParts } from '@main/sync';
import { isHeartbeatAckText, isSilentReplyText, stripTrailingSilentReplyTail } from '@shared/cowork/internalTraffic';
import { trimmedText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import { isSignificantAssistantStreamReset, isSilentText, resolveAssistantSegmentText } from '../answer/answerText';
import { enterModelCall, hideAnswer, openAssistantSegment, splitAssistantSegmentBeforeTool } from '../answer/segments';
import { STREAMING } from '../messages/rows';
import type { ActiveTurn, AnswerState } from '../run/activeTurn';
import { logFirstResponseTiming } from '../run/timing';
import { resolveTurnForEvent } from '../run/turnOfEvent';
import { postponeChatFinalCompletion } from '../settlement/completion';
import { clearContextMaintenanceState } from '../settlement/maintenance';
import { syncThinking } from '../thinking/thinking';
import type { Turns } from '../turns';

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
  // Thoughts come before the checks of the text, so an event that has only thoughts still shows
  // them. Repeated ones are skipped.
  if (thinking && thinking !== turn.thinking.currentText) {
    turn.thinking.currentText = thinking;
    syncThinking(turns, turn);
  }
  if (!text) {
    // Where calls are counted, this takes back what a broken attempt had said.
    if (turn.answer.call !== undefined) hideAnswer(turns, turn, text);
    return;
  }
  // Checked before the two calls below, so a hidden reply neither postpones the completion nor
  // clears the maintenance state.
  if (isHidden(turn.answer, text)) return void hideAnswer(turns, turn, text);

  postponeChatFinalCompletion(turns, turn, 'assistant text continued');
  clearContextMaintenanceState(turns, turn, 'assistant text continued');
  takeAssistantText(turns, turn, text, messageTime(payload));
}

/**
 * Gives undefined unless the event has a message with a numeric timestamp.
 */
export function messageTime(payload: Record<string, unknown>): number | undefined {
  const timestamp = isRecord(payload.message) ? payload.message.timestamp : undefined;
  return typeof timestamp === 'number' ? timestamp : undefined;
}

function takeAssistantText(turns: Turns, turn: ActiveTurn, text: string, timestamp?: number): void {
  const { answer, sessionId } = turn;
  const isCounted = answer.call !== undefined;
  // The comparison needs the length seen before this event, so it has to run before that length is
  // raised below.
  if (!isCounted && answer.assistantMessageId) {
    const seen = answer.agentAssistantTextLength;
    if (isSignificantAssistantStreamReset(seen, text.length)) {
      console.log(`[Debug:textReset] detected: ${seen} to ${text.length} characters in session ${sessionId}`);
      splitAssistantSegmentBeforeTool(turns, turn);
    }
  }
  // A slightly shorter text does not lower the mark: with 120 seen and 118 arriving it stays at
  // 120, and the next event is measured against that.
  answer.agentAssistantTextLength = Math.max(answer.agentAssistantTextLength, text.length);
  answer.hasSeenAgentAssistantStream = true;
  answer.currentText = text;
  const segment = isCounted ? text : resolveAssistantSegmentText(answer, stripTrailingSilentReplyTail(text));
  answer.currentAssistantSegmentText = segment;
  // No row is opened or changed for an empty segment, though the state above has already moved on.
  if (!segment) return;
  logFirstResponseTiming(turn, 'agent', segment.length);
  const { assistantMessageId } = answer;
  // The first text opens the row and is passed along with it; later texts only update that row,
  // through the throttle.
  if (!assistantMessageId) return void openAssistantSegment(turns, turn, segment, timestamp);
  turns.throttle.throttledStoreUpdateMessage(sessionId, assistantMessageId, segment, STREAMING);
  turns.throttle.throttledEmitMessageUpdate(sessionId, assistantMessageId, segment);
}

/** A runtime that counts its calls sends whole words: "NO" is an answer there. */
const isHidden = ({ call }: AnswerState, text: string) =>
  call === undefined ? isSilentText(text) : isHeartbeatAckText(text) || isSilentReplyText(text);

function readAssistantStream(payload: Record<string, unknown>): { text: string; thinking: string } {
  const { data } = payload;
  // A runtime that counts its calls sends the text as such, and thoughts in a stream of their own.
  if (isRecord(data) && typeof data.call === 'number') return { text: trimmedText(data.text), thinking: '' };
  // The data is read first, and the payload itself only if the data holds neither text nor
  // thoughts.
  const read = extractOpenClawAssistantStreamParts(isRecord(data) ? data : payload);
  return read.text || read.thinking ? read : extractOpenClawAssistantStreamParts(payload);
}

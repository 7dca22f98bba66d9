/*
 * Feeds streamed events into the turn's answer and thoughts. The same answer can come from the
 * assistant stream and from `chat` deltas. Once the assistant stream has spoken, it owns the open
 * segment, and deltas leave that segment's text alone until it is closed. Both keep the shared
 * `guess.text` up to date, and visible text from either postpones a pending completion and ends
 * the wait for a retry. A tool call or a restarted stream closes the open segment and commits its
 * text.
 */
import { extractGatewayMessageText, extractOpenClawAssistantStreamParts } from '@main/sync';
import { stripTrailingSilentReplyTail } from '@shared/cowork/internalTraffic';
import { isRecord } from '@shared/json';
import {
  closeAssistantSegment,
  hideAnswer,
  openAssistantSegment,
  showAnswer,
  timestampOf,
} from '../../messages/answerRow';
import { logFirstResponseTiming } from '../../run/timing';
import { finalizeThinking, finalizeThinkingBeforeTool, showThinking, syncThinking } from '../../thinking/thinking';
import type { Payload } from '../settlement';
import {
  isSignificantAssistantStreamReset,
  isSilentText,
  resolveAssistantSegmentText,
  updateTurnTextState,
} from './answerText';
import { cancelLifecycleEndFallback, clearContextMaintenanceState, postponeChatFinalCompletion } from './completion';
import type { Guess } from './guess';

/** The assistant stream: each event carries the whole text so far, and perhaps thoughts. */
export function takeAssistantText(guess: Guess, payload: Payload): void {
  const { turns, turn } = guess;
  const { text, thinking } = readAssistantStream(payload);
  showThinking(turns, turn, thinking);
  if (!text) return;
  // Returns before the calls below, so silent text neither postpones the completion nor ends a
  // wait.
  if (isSilentText(text)) return void hideSilentText(guess, text);

  postponeChatFinalCompletion(guess, 'assistant text continued');
  clearContextMaintenanceState(guess, 'assistant text continued');
  // Must come before the maximum is updated, because it compares the new length with the old
  // maximum. If 20 characters after 500 count as a new beginning, the split sets the maximum to 0
  // and the next line makes it 20. The split can also clear the stream flag, which is therefore
  // set afterwards.
  splitWhereStreamBeginsAnew(guess, text);
  guess.text.agentAssistantTextLength = Math.max(guess.text.agentAssistantTextLength, text.length);
  guess.text.hasSeenAgentAssistantStream = true;
  guess.text.currentText = text;
  const segment = resolveAssistantSegmentText(guess.text, stripTrailingSilentReplyTail(text));
  if (segment) showAnswer(turns, turn, segment, timestampOf(payload.message));
  else turn.answer.currentAssistantSegmentText = '';
}

function readAssistantStream(payload: Payload): { text: string; thinking: string } {
  // The fields may sit in `data` or in the payload itself. The payload is read only if `data` gave
  // neither text nor thoughts.
  const read = extractOpenClawAssistantStreamParts(isRecord(payload.data) ? payload.data : payload);
  return read.text || read.thinking ? read : extractOpenClawAssistantStreamParts(payload);
}

function splitWhereStreamBeginsAnew(guess: Guess, { length }: string): void {
  const { turn, text } = guess;
  const seen = text.agentAssistantTextLength;
  // Without an open row there is nothing to close, however short the new text is.
  if (!turn.answer.assistantMessageId || !isSignificantAssistantStreamReset(seen, length)) return;
  console.log(`[Debug:textReset] detected: ${seen} to ${length} characters in session ${turn.sessionId}`);
  splitAssistantSegmentBeforeTool(guess);
}

/** The thinking stream: `text` is the whole thought so far, `delta` what it grew by. */
export function takeThinkingStream({ turns, turn }: Guess, data: Payload): void {
  const { currentText } = turn.thinking;
  const whole = typeof data.text === 'string' ? data.text.trim() : '';
  const next = whole || `${currentText}${typeof data.delta === 'string' ? data.delta : ''}`.trim();
  // A text that does not extend the current thought is a new one, so the old one is closed first.
  // "Check A, then B" continues "Check A", but "Now C" does not.
  if (!next.startsWith(currentText)) finalizeThinking(turns, turn);
  showThinking(turns, turn, next);
}

/** A `chat` delta: the message so far. Where the assistant stream writes the answer, it keeps the better text. */
export function takeChatDelta(guess: Guess, payload: Payload): void {
  const { turns, turn } = guess;
  const { answer } = turn;
  const { message } = payload;
  if (!isSilentText(extractGatewayMessageText(message).trim())) {
    cancelLifecycleEndFallback(guess, 'chat delta continued');
    postponeChatFinalCompletion(guess, 'chat delta continued');
  }
  // Copied because the update below changes the state before it is known whether the new text may
  // be kept.
  const before = { ...guess.text };
  updateTurnTextState(guess, message, { protectBoundaryDrops: true });
  syncThinking(turns, turn);
  const text = guess.text.currentText;
  // A snapshot from before a restart must not shorten the visible answer.
  if (text && text.length < before.currentText.length) {
    // Puts back the whole state and not just the text, so that its fields still fit together. The
    // object is replaced here, so a reference to `guess.text` taken earlier goes stale.
    guess.text = before;
    return;
  }
  if (!text) return;
  if (isSilentText(text)) return void hideSilentText(guess, text);

  clearContextMaintenanceState(guess, 'chat delta continued');
  const segment = resolveAssistantSegmentText(guess.text, stripTrailingSilentReplyTail(text));
  if (!segment || (segment === answer.currentAssistantSegmentText && text === before.currentText)) return;
  logFirstResponseTiming(turn, 'chat', segment.length);
  // A delta may open the row even if the assistant stream has been seen, but afterwards it changes
  // the segment's text only while that stream is silent.
  if (!answer.assistantMessageId) openAssistantSegment(turns, turn, segment, timestampOf(message));
  else if (!guess.text.hasSeenAgentAssistantStream) answer.currentAssistantSegmentText = segment;
}

export function hideSilentText({ turns, turn, text }: Guess, silentText: string): void {
  text.currentText = silentText;
  hideAnswer(turns, turn);
}

/** Closes what the model has said before a tool call, or before it begins anew. */
export function splitAssistantSegmentBeforeTool(guess: Guess, toolCallId?: string): void {
  const { turns, turn } = guess;
  finalizeThinkingBeforeTool(turns, turn, toolCallId);
  commitSegment(guess, closeAssistantSegment(turns, turn));
  // Otherwise a short text after the tool call would be compared with the long one before it and
  // could pass for another restart.
  guess.text.agentAssistantTextLength = 0;
}

/** Remembers the text of a closed segment, because a later text may repeat it. */
export function commitSegment({ text }: Guess, closedText: string): void {
  // An empty segment leaves the state as it is, including which stream owns the open segment.
  if (!closedText) return;
  text.committedAssistantText += closedText.trim();
  // The next segment is open to `chat` deltas again until the assistant stream writes to it.
  text.hasSeenAgentAssistantStream = false;
}

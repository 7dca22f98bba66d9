import { extractGatewayMessageText } from '@main/sync';
import { isHeartbeatAckText, isSilentReplyPrefixText, isSilentReplyText } from '@shared/cowork/internalTraffic';
import { extractTextBlocksAndSignals, isDroppedBoundaryTextBlockSubset } from '../../history';
import { logThinkingDiagnostic, summarizeThinkingMessageForDiagnostics } from '../../thinking/diagnostics';
import type { Guess, GuessedText } from './guess';

const ASSISTANT_STREAM_RESET_MIN_DROP_CHARS = 20;
const ASSISTANT_STREAM_RESET_RATIO = 0.5;
/** Chat and agent events alternate while an answer begins, so a shorter text there is no restart yet. */
const ASSISTANT_STREAM_SETTLED_CHARS = 5;

type TextStreamMode = GuessedText['textStreamMode'];

/** Returns whether the text is an acknowledgement for the runtime, or the beginning of one. */
export const isSilentText = (text: string) =>
  isHeartbeatAckText(text) || isSilentReplyText(text) || isSilentReplyPrefixText(text);

/** Returns whether the stream has started over, which means that the run has called the model again. */
export function isSignificantAssistantStreamReset(previousLength: number, nextLength: number): boolean {
  return (
    previousLength > ASSISTANT_STREAM_SETTLED_CHARS &&
    previousLength - nextLength >= ASSISTANT_STREAM_RESET_MIN_DROP_CHARS &&
    nextLength <= previousLength * ASSISTANT_STREAM_RESET_RATIO
  );
}

/**
 * Joins the texts of a stream that sends either whole texts or pieces, and does not say which. An overlap is never
 * merged: it may be a coincidence, and characters would be lost.
 */
export function mergeStreamingText(
  previous: string,
  incoming: string,
  mode: TextStreamMode,
): { text: string; mode: TextStreamMode } {
  if (!incoming || previous === incoming) return { text: previous, mode };
  if (!previous) return { text: incoming, mode };
  const extendsPrevious = incoming.startsWith(previous);
  const isStale = previous.startsWith(incoming);
  if (mode === 'snapshot') return { text: isStale ? previous : incoming, mode };
  if (extendsPrevious) return { text: incoming, mode: 'snapshot' };
  if (mode === 'unknown') {
    if (isStale) return { text: previous, mode: 'snapshot' };
    if (incoming.length > previous.length && incoming.includes(previous)) return { text: incoming, mode: 'snapshot' };
  }
  return { text: previous + incoming, mode: 'delta' };
}

/** Returns the part of the whole answer that follows the segments which are already stored. */
export function resolveAssistantSegmentText({ committedAssistantText }: GuessedText, fullText: string): string {
  const text = fullText.trim();
  if (!committedAssistantText || !text.startsWith(committedAssistantText)) return text;
  return text.slice(committedAssistantText.length).trimStart();
}

interface TextStateOptions {
  /** Ignores a message that only lacks some first or last blocks of the previous one. */
  protectBoundaryDrops?: boolean;
  forceReplace?: boolean;
}

/** Updates the known text with the message of a `chat` event. */
export function updateTurnTextState(
  { turn: { sessionId, thinking }, text }: Guess,
  message: unknown,
  { protectBoundaryDrops, forceReplace }: TextStateOptions,
): void {
  const contentText = extractGatewayMessageText(message).trim();
  const { textBlocks, thinkingText, sawNonTextContentBlocks } = extractTextBlocksAndSignals(message);
  if (thinkingText) {
    logThinkingDiagnostic(
      'chat-thinking-snapshot',
      {
        sessionId,
        previousChars: thinking.currentText.length,
        nextChars: thinkingText.length,
        extendsPrevious: thinkingText.startsWith(thinking.currentText),
      },
      () => summarizeThinkingMessageForDiagnostics(message),
    );
    thinking.currentText = thinkingText;
  }
  if (contentText) {
    const blocks = textBlocks.length > 0 ? textBlocks : [contentText];
    const lostBlocks =
      protectBoundaryDrops &&
      (text.sawNonTextContentBlocks || sawNonTextContentBlocks) &&
      isDroppedBoundaryTextBlockSubset(text.currentContentBlocks, blocks);
    if (!lostBlocks) takeContent(text, contentText, blocks, forceReplace);
  }
  if (sawNonTextContentBlocks) text.sawNonTextContentBlocks = true;
  text.currentText = text.currentContentText.trim();
}

function takeContent(text: GuessedText, contentText: string, blocks: string[], forceReplace?: boolean): void {
  const merged = forceReplace
    ? { text: contentText, mode: 'snapshot' as const }
    : mergeStreamingText(text.currentContentText, contentText, text.textStreamMode);
  text.currentContentText = merged.text;
  text.textStreamMode = merged.mode;
  text.currentContentBlocks = merged.mode === 'snapshot' ? blocks : [merged.text.trim()].filter(Boolean);
}

/** Returns the text of the final answer: the streamed one if the final message lacks the text around a tool call. */
export function resolveFinalTurnText(guess: Guess, message: unknown): string {
  const { text } = guess;
  const streamed = text.currentText.trim();
  const streamedBlocks = text.currentContentBlocks;
  const hadOtherBlocks = text.sawNonTextContentBlocks;
  updateTurnTextState(guess, message, { forceReplace: true });
  const final = text.currentText.trim();
  if (!final) {
    text.currentText = streamed;
    return streamed;
  }
  const lostBlocks =
    hadOtherBlocks && streamed && isDroppedBoundaryTextBlockSubset(streamedBlocks, text.currentContentBlocks);
  if (!lostBlocks) return final;
  text.currentContentText = streamed;
  text.currentText = streamed;
  text.currentContentBlocks = streamedBlocks;
  return streamed;
}

import { extractGatewayMessageText } from '@main/sync';
import { isHeartbeatAckText, isSilentReplyPrefixText, isSilentReplyText } from '@shared/cowork/internalTraffic';
import { extractTextBlocksAndSignals, isDroppedBoundaryTextBlockSubset } from '../../history';
import { logThinkingDiagnostic, summarizeThinkingMessageForDiagnostics } from '../../thinking/diagnostics';
import type { Guess, GuessedText } from './guess';

const ASSISTANT_STREAM_RESET_MIN_DROP_CHARS = 20;
const ASSISTANT_STREAM_RESET_RATIO = 0.5;
/** Chat and agent events interleave while an answer begins: small dips there are no new start. */
const ASSISTANT_STREAM_SETTLED_CHARS = 5;

type TextStreamMode = GuessedText['textStreamMode'];

/** Nothing for the user: an acknowledgement of the runtime, or the beginning of one that is still being written. */
export const isSilentText = (text: string) =>
  isHeartbeatAckText(text) || isSilentReplyText(text) || isSilentReplyPrefixText(text);

/** Whether the assistant stream has begun anew: the model was called again within the run. */
export function isSignificantAssistantStreamReset(previousLength: number, nextLength: number): boolean {
  return (
    previousLength > ASSISTANT_STREAM_SETTLED_CHARS &&
    previousLength - nextLength >= ASSISTANT_STREAM_RESET_MIN_DROP_CHARS &&
    nextLength <= previousLength * ASSISTANT_STREAM_RESET_RATIO
  );
}

/**
 * Joins texts of a stream that sends either whole texts or pieces and does not say which. An overlap of the two is
 * never merged away: it may be chance, and would eat characters.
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

/** The open segment's part of a whole answer: what follows the segments that are stored already. */
export function resolveAssistantSegmentText({ committedAssistantText }: GuessedText, fullText: string): string {
  const text = fullText.trim();
  if (!committedAssistantText || !text.startsWith(committedAssistantText)) return text;
  return text.slice(committedAssistantText.length).trimStart();
}

interface TextStateOptions {
  /** A message that only lost blocks at its ends does not replace the fuller one. */
  protectBoundaryDrops?: boolean;
  forceReplace?: boolean;
}

/** Takes a message of a `chat` event into the turn. */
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

/** The text of a final answer. A final that lost the text around a tool call does not replace the streamed one. */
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

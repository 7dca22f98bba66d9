import { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkMessage } from '@shared/cowork/records';
import { collapseWhitespace } from '@shared/cowork/text';

/** Finds the rows that belong to a final answer, in the latest page of a session's messages, oldest first. */

const REDUNDANT_PREFIX_MIN_CHARS = 80;
const REDUNDANT_PREFIX_MIN_SHARE = 0.35;

const isThinking = (message: CoworkMessage) => message.metadata?.isThinking === true;
const isAnswer = (message: CoworkMessage) => message.type === CoworkMessageType.Assistant && !isThinking(message);

export function isRedundantFinalPrefixSegment(candidate: string, final: string): boolean {
  const start = collapseWhitespace(candidate);
  const whole = collapseWhitespace(final);
  return (
    start.length >= REDUNDANT_PREFIX_MIN_CHARS &&
    whole.length > start.length &&
    whole.startsWith(start) &&
    start.length >= whole.length * REDUNDANT_PREFIX_MIN_SHARE
  );
}

/** Finds an earlier segment of the turn that the final answer repeats at its beginning. */
export function findRedundantFinalPrefixMessageId(
  messages: CoworkMessage[],
  finalMessageId: string | null,
  finalText: string,
): string | null {
  const final = finalText.trim();
  if (!final) return null;
  const finalAt = messages.findIndex(({ id }) => id === finalMessageId);
  const older = (finalAt < 0 ? messages : messages.slice(0, finalAt)).toReversed();
  const turnStart = older.findIndex(({ type }) => type === CoworkMessageType.User);
  const previous = (turnStart < 0 ? older : older.slice(0, turnStart)).find(isAnswer);
  return previous && isRedundantFinalPrefixSegment(previous.content, final) ? previous.id : null;
}

/** Finds the last answer if it has the same text. At most one other message may follow it. */
export function findReusableFinalAssistantMessageId(messages: CoworkMessage[], content: string): string | null {
  const text = content.trim();
  const latest = messages.slice(-2).toReversed();
  const last = latest.find(({ type }) => type === CoworkMessageType.Assistant);
  return text && last && !isThinking(last) && last.content.trim() === text ? last.id : null;
}

export function findReusableCommittedAssistantMessageId(
  messages: CoworkMessage[],
  messageId: string | null,
  content: string,
): string | null {
  const text = content.trim();
  const committed = messages.find(({ id }) => id === messageId);
  return text && committed && isAnswer(committed) && committed.content.trim() === text ? committed.id : null;
}

export interface PersistedSegment {
  content: string;
  reason:
    | 'both_empty'
    | 'final_only'
    | 'previous_only'
    | 'stream_authority_same_or_longer'
    | 'stream_shorter_prefer_chat_final'
    | 'chat_path_prefer_final';
}

/** Prefers the streamed text, which has the model's formatting, unless the final text is longer. */
export function pickPersistedAssistantSegment(
  previous: string,
  final: string,
  hasSeenAgentAssistantStream: boolean,
): PersistedSegment {
  if (!previous.trim())
    return final.trim() ? { content: final, reason: 'final_only' } : { content: '', reason: 'both_empty' };
  if (!final.trim()) return { content: previous, reason: 'previous_only' };
  if (!hasSeenAgentAssistantStream) return { content: final, reason: 'chat_path_prefer_final' };
  return previous.length >= final.length
    ? { content: previous, reason: 'stream_authority_same_or_longer' }
    : { content: final, reason: 'stream_shorter_prefer_chat_final' };
}

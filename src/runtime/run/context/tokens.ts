/*
 * Estimates tokens from the byte length, without a tokenizer, and remembers the result for each
 * message.
 */
import { type StoredMessage, textOf } from '../../sessions/message';

const BYTES_PER_TOKEN = 3;
const IMAGE_TOKENS = 1_500;

/**
 * Rounds up: 4 bytes give 2 tokens, an empty text 0.
 */
export const textTokens = (text: string) => Math.ceil(Buffer.byteLength(text) / BYTES_PER_TOKEN);

/**
 * Keyed by the object, so a message changed after its first count would keep the old number.
 */
const known = new WeakMap<StoredMessage, number>();

/** Estimates the tokens of a message. */
export function messageTokens(message: StoredMessage): number {
  const counted = known.get(message);
  if (counted !== undefined) return counted;
  let tokens = textTokens(textOf(message));
  for (const block of message.content) {
    if (block.type === 'image') tokens += IMAGE_TOKENS;
    else if (block.type === 'thinking') tokens += textTokens(block.thinking);
    else if (block.type === 'toolCall') tokens += textTokens(JSON.stringify(block.arguments));
  }
  known.set(message, tokens);
  return tokens;
}

export const sumTokens = (messages: readonly StoredMessage[]) =>
  messages.reduce((sum, message) => sum + messageTokens(message), 0);

import type { CoworkMessage } from '@shared/cowork/records';

/** Results carry their text twice. As one string it takes half the memory. */
export function shareResultText<Message extends Pick<CoworkMessage, 'content' | 'metadata'>>(
  message: Message,
): Message {
  const { content, metadata } = message;
  if (!content || metadata?.toolResult !== content) return message;
  return { ...message, metadata: { ...metadata, toolResult: content } };
}

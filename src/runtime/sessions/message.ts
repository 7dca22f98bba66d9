/*
 * Defines messages as the runtime stores them: the shared types plus provider data on blocks and a
 * hidden mark on user messages. The helpers build such messages, read their text and tool calls,
 * and remove provider data for clients. Calls and results are paired by call id, which is how
 * `openCalls` finds what is still unanswered.
 */
import type {
  AssistantMessage,
  ContentBlock,
  ImageBlock,
  SystemMessage,
  TextBlock,
  ToolCallBlock,
  ToolResultMessage,
  TranscriptMessage,
  UserMessage,
} from '@shared/runtime';

/** Data that a provider needs back with a block, such as signatures. It is never sent to clients. */
export interface ProviderData {
  providerData?: Record<string, Record<string, any>>;
}

export type StoredBlock = ContentBlock & ProviderData;
export type StoredAssistantMessage = Omit<AssistantMessage, 'content'> & {
  content: (AssistantMessage['content'][number] & ProviderData)[];
};
export type StoredUserMessage = UserMessage & {
  /** Written by the runtime instead of the user. Only the model sees it. */
  hidden?: true;
};
export type StoredMessage = StoredUserMessage | StoredAssistantMessage | ToolResultMessage | SystemMessage;

export const isHidden = (message: StoredMessage) => message.role === 'user' && message.hidden === true;
export const saidByUser = (message: StoredMessage) => message.role === 'user' && !message.hidden;

/** Returns a message as clients see it. */
export function publicMessage<Message extends StoredMessage>(message: Message): Message & TranscriptMessage {
  // Other messages come back as the same object, not a copy. Hidden ones do too, so this does not
  // filter them out.
  if (message.role !== 'assistant') return message as Message & TranscriptMessage;
  const content = message.content.map(({ providerData, ...block }) => block);
  return { ...message, content } as Message & TranscriptMessage;
}

export const textBlock = (text: string): TextBlock => ({ type: 'text', text });

/** Creates a message that only the model sees. */
export const hiddenMessage = (text: string): StoredUserMessage => ({ ...userMessage(text), hidden: true });

/**
 * Empty text adds no block, so a message with just images contains nothing else.
 */
export const userMessage = (text: string, images: ImageBlock[] = []): UserMessage => ({
  role: 'user',
  content: text ? [textBlock(text), ...images] : images,
  timestamp: Date.now(),
});

export function toolCallsOf(message: StoredMessage): (ToolCallBlock & ProviderData)[] {
  if (message.role !== 'assistant') return [];
  return message.content.filter((block): block is ToolCallBlock & ProviderData => block.type === 'toolCall');
}

/**
 * Skips blocks of other types. Text blocks `a` and `b` give two lines, and a message without text
 * gives an empty string.
 */
export function textOf(message: StoredMessage): string {
  const texts = (message.content as StoredBlock[]).filter((block): block is TextBlock => block.type === 'text');
  return texts.map(block => block.text).join('\n');
}

/** Returns the calls without a result, oldest first. */
export function openCalls(messages: readonly StoredMessage[]): ToolCallBlock[] {
  // A map keeps insertion order, which puts the oldest first. Calls `a` and `b` followed by a
  // result for `a` leave `b`; a second result for `a` changes nothing.
  const open = new Map<string, ToolCallBlock>();
  for (const message of messages) {
    if (message.role === 'toolResult') open.delete(message.toolCallId);
    else for (const call of toolCallsOf(message)) open.set(call.id, call);
  }
  return [...open.values()];
}

export function failedResult(call: Pick<ToolCallBlock, 'id' | 'name'>, text: string): ToolResultMessage {
  return {
    role: 'toolResult',
    toolCallId: call.id,
    toolName: call.name,
    content: [textBlock(text)],
    isError: true,
    timestamp: Date.now(),
  };
}

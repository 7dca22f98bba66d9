/*
 * Turns a question into a streaming request to Anthropic's Messages API and reads the answer from
 * its events. System messages are left out of the message list and travel joined in a field of
 * their own. The sender calls `take` for each event, and it adds text and thinking to the shared
 * answer.
 */
import { isRecord } from '@shared/json';
import { extractImageData, formatContent, isSystem, joinSystemTexts } from './messages';
import type { ChatImage, ChatMessage, ChatQuestion, ChatRequest } from './types';

/**
 * Matching models get a limit of 16,000 tokens, of which thinking may use 10,000, so at least
 * 6,000 remain for the text.
 */
const THINKS = /claude-3-7|claude-sonnet-4|claude-opus-4/;

export function askAnthropic({ messages, model, config, seesImages }: ChatQuestion): ChatRequest {
  const system = joinSystemTexts(messages, seesImages);
  return {
    url: `${config.baseUrl}/v1/messages`,
    headers: { 'x-api-key': config.apiKey, 'anthropic-version': '2023-06-01' },
    body: {
      model,
      max_tokens: THINKS.test(model) ? 16_000 : 8_192,
      messages: messages.filter(message => !isSystem(message)).flatMap(one => formatAnthropicMessage(one, seesImages)),
      stream: true,
      ...(system && { system }),
      ...(THINKS.test(model) && { thinking: { type: 'enabled', budget_tokens: 10_000 } }),
    },
    take({ type, delta }, answer) {
      // Events that carry no piece of the answer, such as the start and stop of a block, are
      // passed over.
      if (type !== 'content_block_delta' || !isRecord(delta)) return;
      if (delta.type === 'text_delta') answer.content += delta.text;
      if (delta.type === 'thinking_delta') answer.reasoning += delta.thinking;
    },
  };
}

function formatAnthropicMessage(message: ChatMessage, seesImages: boolean): object[] {
  const content = formatContent<object>(message, seesImages, {
    text: text => ({ type: 'text', text }),
    image: toImageBlock,
  });
  // A message without content becomes an empty list, which `flatMap` drops.
  return content ? [{ role: message.role, content }] : [];
}

function toImageBlock(image: ChatImage): object | undefined {
  const found = extractImageData(image);
  return found && { type: 'image', source: { type: 'base64', media_type: found.mediaType, data: found.data } };
}

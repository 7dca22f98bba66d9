/*
 * Turns a question into a streaming request to Gemini and sorts the parts of its answer into
 * content and reasoning. System messages travel as a separate instruction, the others as
 * `contents`.
 */
import { hasText } from '@shared/cowork/text';
import { recordOf, recordsOf } from '@shared/json';
import { normalizeGeminiBaseUrl } from '@shared/providers/modelUrls';
import { extractImageData, isSystem, joinSystemTexts, mergeContentWithImageHint } from './messages';
import type { ChatMessage, ChatQuestion, ChatRequest } from './types';

export function askGemini({ messages, model, config, seesImages }: ChatQuestion): ChatRequest {
  const system = joinSystemTexts(messages, seesImages);
  // Trailing slashes go, so the path added below does not start with a double one. A blank address
  // gives the default.
  const base = config.baseUrl.trim().replace(/\/+$/, '') || normalizeGeminiBaseUrl('');
  return {
    url: `${base}/models/${model}:streamGenerateContent?alt=sse`,
    headers: { 'x-goog-api-key': config.apiKey },
    body: {
      contents: messages.filter(message => !isSystem(message)).flatMap(message => toContent(message, seesImages)),
      ...(system && { systemInstruction: { parts: [{ text: system }] } }),
      generationConfig: { maxOutputTokens: 8_192 },
    },
    take({ candidates }, answer) {
      // Only the first candidate is read; an event without candidates adds nothing.
      const [first] = Array.isArray(candidates) ? candidates : [];
      const { parts } = recordOf(recordOf(first).content);
      for (const part of recordsOf(parts)) {
        // Only a part marked `thought: true` counts as reasoning.
        if (typeof part.text === 'string') answer[part.thought === true ? 'reasoning' : 'content'] += part.text;
      }
    },
  };
}

function toContent({ role, content, images = [] }: ChatMessage, seesImages: boolean): object[] {
  // The hint about unseen pictures stands in for blank text only, so a message of pictures alone
  // still says something to a model without image support.
  const text = seesImages || hasText(content) ? content : mergeContentWithImageHint(content, images);
  const pictures = (seesImages ? images : []).flatMap(image => {
    const found = extractImageData(image);
    return found ? [{ inline_data: { mime_type: found.mediaType, data: found.data } }] : [];
  });
  const parts = hasText(text) ? [{ text }, ...pictures] : pictures;
  // Gemini's name for the assistant is `model`. A message left without parts is dropped.
  return parts.length ? [{ role: role === 'assistant' ? 'model' : 'user', parts }] : [];
}

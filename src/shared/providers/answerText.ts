import { hasText } from '../cowork/text';
import { isRecord } from '../json';

const trimmed = (value: unknown) => (hasText(value) ? value.trim() : '');

/** Returns the text in the answer to an Anthropic Messages request. */
export function extractTextFromAnthropicResponse(answer: unknown): string {
  if (!isRecord(answer)) return '';
  const { content, output_text } = answer;
  if (!Array.isArray(content)) return trimmed(content) || trimmed(output_text);
  const texts = content.map(block => (isRecord(block) ? block.text : undefined));
  return texts.filter(hasText).join('\n').trim();
}

/** Returns the text in the answer to a Gemini `generateContent` request. */
export function extractTextFromGeminiResponse(answer: unknown): string {
  if (!isRecord(answer)) return '';
  const texts = [...collectTexts(answer.candidates), ...collectTexts(answer.content)];
  return texts.join('\n') || trimmed(answer.text);
}

function collectTexts(value: unknown): string[] {
  if (Array.isArray(value)) return value.flatMap(collectTexts);
  if (isRecord(value))
    return [trimmed(value.text), ...collectTexts(value.content), ...collectTexts(value.parts)].filter(Boolean);
  return [trimmed(value)].filter(Boolean);
}

/*
 * Checks which text is taken from model answers of two shapes, and that unusable answers give an
 * empty string.
 */
import { expect, test } from 'vitest';
import { extractTextFromAnthropicResponse, extractTextFromGeminiResponse } from './answerText';

test.each([
  [{ content: [{ text: 'a' }, { type: 'tool_use' }, { text: '' }, { text: 'b ' }] }, 'a\nb'],
  [{ content: ' plain ' }, 'plain'],
  [{ output_text: ' other ' }, 'other'],
  [{ content: 7 }, ''],
  [null, ''],
])('finds the text of the Anthropic answer %j', (answer, text) =>
  expect(extractTextFromAnthropicResponse(answer)).toBe(text),
);

// Each part is trimmed before joining. A bare string counts inside `content`, but not as the whole
// answer.
test.each([
  [{ candidates: [{ content: { parts: [{ text: ' a ' }, { inlineData: {} }, { text: 'b' }] } }] }, 'a\nb'],
  [{ content: ['x', { parts: 'y' }] }, 'x\ny'],
  [{ candidates: [], text: ' alone ' }, 'alone'],
  ['words', ''],
])('finds the text of the Gemini answer %j', (answer, text) =>
  expect(extractTextFromGeminiResponse(answer)).toBe(text),
);

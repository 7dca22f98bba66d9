import { expect, test } from 'vitest';
import { extractApiErrorSnippet } from './apiErrorSnippet';
import {
  buildAnthropicMessagesUrl,
  buildGeminiGenerateContentUrl,
  buildOpenAIChatCompletionsURL,
  normalizeGeminiBaseUrl,
} from './modelUrls';

const gemini = 'https://generativelanguage.googleapis.com';

test.each([
  ['', '/v1/chat/completions'],
  ['https://a.test/api/v4/', 'https://a.test/api/v4/chat/completions'],
  ['https://a.test//', 'https://a.test/v1/chat/completions'],
  ['https://a.test/v1/chat/completions', 'https://a.test/v1/chat/completions'],
  ['https://api.githubcopilot.com', 'https://api.githubcopilot.com/chat/completions'],
  ['http://127.0.0.1:1/v1/copilot', 'http://127.0.0.1:1/v1/copilot/chat/completions'],
  [gemini, `${gemini}/v1beta/openai/chat/completions`],
  [`${gemini}/v1`, `${gemini}/v1beta/openai/chat/completions`],
  [`${gemini}/v1beta`, `${gemini}/v1beta/openai/chat/completions`],
  [`${gemini}/v1beta/openai`, `${gemini}/v1beta/openai/chat/completions`],
])('sends chat completions for "%s" to %s', (base, url) => expect(buildOpenAIChatCompletionsURL(base)).toBe(url));

test.each([
  ['', '/v1/messages'],
  ['https://a.test/v1/', 'https://a.test/v1/messages'],
  ['https://a.test/api', 'https://a.test/api/v1/messages'],
  ['https://a.test/v1/messages', 'https://a.test/v1/messages'],
])('sends messages for "%s" to %s', (base, url) => expect(buildAnthropicMessagesUrl(base)).toBe(url));

test.each([
  ['', `${gemini}/v1beta`],
  [`${gemini}/v1beta/openai/`, `${gemini}/v1beta`],
  [`${gemini}/v1/openai`, `${gemini}/v1`],
  [`${gemini}/v1`, `${gemini}/v1beta`],
  [`${gemini}/other`, `${gemini}/v1beta`],
  ['https://relay.test/gemini/', 'https://relay.test/gemini'],
])('reads the Gemini base "%s" as %s', (base, url) => expect(normalizeGeminiBaseUrl(base)).toBe(url));

test('encodes a model id into the address', () => {
  expect(buildGeminiGenerateContentUrl('https://relay.test', ' a/b ')).toBe(
    'https://relay.test/models/a%2Fb:generateContent',
  );
});

test.each([
  ['{"error":" no key "}', 'no key'],
  ['{"error":{"message":"quota"}}', 'quota'],
  ['{"message":"gone"}', 'gone'],
  ['{"detail":1}', '{"detail":1}'],
  ['<html>\n  <b>Bad</b>\n</html>', '<html> <b>Bad</b> </html>'],
  ['x'.repeat(500), 'x'.repeat(240)],
  ['  ', ''],
])('shortens the answer %s', (answer, snippet) => expect(extractApiErrorSnippet(answer)).toBe(snippet));

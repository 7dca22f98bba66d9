/*
 * Checks how the status, text and shape of a provider's answer become a reason and a message. No
 * model is called: the tables feed answers straight to the functions and compare plain strings.
 * Order matters in the code under test, so several rows match one rule while another has to win.
 */
import { expect, test } from 'vitest';
import { errorInAnswer, reasonFor, refusal } from './failure';

// The last two rows have texts that point elsewhere, yet 401 and 403 decide alone. "max_tokens is
// too large" stays a bad request, because "too large" means an overflow only after prompt, input
// or request.
test.each<[number | undefined, string, string]>([
  [429, 'Rate limit reached for requests', 'rate_limit'],
  [429, 'You exceeded your current quota, please check your plan and billing details', 'billing'],
  [200, '{"code":40200,"message":"积分额度已用完"}', 'billing'],
  [429, '{"error":{"type":"usage_limit_reached","message":"The usage limit has been reached"}}', 'billing'],
  [529, 'Overloaded', 'overloaded'],
  [503, 'The model is overloaded. Please try again later.', 'overloaded'],
  [502, '<html>Bad gateway: context deadline</html>', 'server'],
  [undefined, '{"type":"overloaded_error","message":"Overloaded"}', 'overloaded'],
  [400, "This model's maximum context length is 8192 tokens", 'context_overflow'],
  [400, 'prompt is too long: 210000 tokens > 200000 maximum', 'context_overflow'],
  [400, 'Range of input length should be [1, 30720]', 'context_overflow'],
  [400, 'The input token count (1200000) exceeds the maximum number of tokens allowed', 'context_overflow'],
  [413, 'Request too large', 'context_overflow'],
  [400, 'DataInspectionFailed: inappropriate content', 'content_filter'],
  [400, 'The model `gpt-x` does not exist', 'model_not_found'],
  [400, 'max_tokens is too large: 99999', 'bad_request'],
  [401, 'billing', 'auth'],
  [403, 'model not found', 'permission'],
])('takes %s "%s" for %s', (status, text, reason) => expect(reasonFor(status, text)).toBe(reason));

test('keeps the code of a quota error and cuts endless answers', () => {
  // 40202 lies outside 400 to 599, so it is no repeated status and is added to the message.
  expect(refusal(402, '{"error":{"code":40202,"message":"free quota used up"}}').message).toBe(
    '402 free quota used up (40202)',
  );
  expect(refusal(400, JSON.stringify({ message: 'x'.repeat(9_000) })).message).toHaveLength(2_000);
  expect(refusal(502, '<html><title>x</title><h1>Bad\n gateway</h1></html>').message).toBe('502 Bad gateway');
  expect(refusal(400, '[{"error":{"code":400,"message":"unknown field"}}]').message).toBe('400 unknown field');
  // Without any words the status is dropped too, and the generic sentence stands alone.
  expect(refusal(500, '').message).toBe('LLM request failed.');
});

// "prompt is too long" wins over the type api_error, since names count only when text and number
// tell nothing.
test.each<[object, string]>([
  [
    { type: 'response.failed', response: { error: { code: 'rate_limit_exceeded', message: 'Slow down' } } },
    'rate_limit',
  ],
  [{ type: 'error', error: { type: 'overloaded_error', message: 'Overloaded' } }, 'overloaded'],
  [{ error: { code: 503, message: 'Try later', status: 'UNAVAILABLE' } }, 'server'],
  [{ type: 'api_error', message: 'prompt is too long' }, 'context_overflow'],
  [{ type: 'authentication_error', message: 'invalid x-api-key' }, 'auth'],
  [{ type: 'invalid_request_error', message: 'no such field' }, 'bad_request'],
])('takes %j in place of an answer for %s', (answer, reason) => expect(errorInAnswer(answer).reason).toBe(reason));

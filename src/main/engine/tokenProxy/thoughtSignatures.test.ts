import { expect, test } from 'vitest';
import { hydrateGeminiChatCompletionsBody } from './thoughtSignatures';

const signed = (signature: string) => ({ google: { thought_signature: signature } });
const bodyWith = (call: unknown, model = 'google/gemini-3-pro') =>
  JSON.stringify({ model, messages: [null, { role: 'user' }, { tool_calls: [7, call] }] });
const hydrate = (text: string) => hydrateGeminiChatCompletionsBody(Buffer.from(text)).toString();

test.each([
  ['its function', { function: { name: 'a', thought_signature: 's' } }, 's'],
  ['the call first', { extra_content: signed('s'), function: { name: 'a', extra_content: signed('t') } }, 's'],
  ['nowhere', { function: { name: 'a' } }, 'skip_thought_signature_validator'],
])('spreads the signature from %s to all places', (_name, call, signature) => {
  const extra_content = signed(signature);
  const expected = { extra_content, function: { name: 'a', extra_content, thought_signature: signature } };
  expect(JSON.parse(hydrate(bodyWith(call))).messages[2].tool_calls[1]).toEqual(expected);
});

test('leaves all other bodies as they are, byte for byte', () => {
  const complete = { extra_content: signed('s'), id: 1 };
  for (const text of [
    '',
    '[1]',
    '{broken',
    bodyWith({ function: {} }, 'gpt-5'),
    bodyWith(complete).replace('{', '{ '),
  ]) {
    expect(hydrate(text)).toBe(text);
  }
});

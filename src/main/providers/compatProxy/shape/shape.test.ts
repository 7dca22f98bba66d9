/*
 * Checks how requests are adapted to a provider: tools and their schemas, system messages, the
 * output limit and the extra content of tool calls. The functions mostly change the request they
 * are given, so the tests build one, pass it in and then look at the same object. Several cases
 * also pin down what must stay unchanged for other providers.
 */
import { describe, expect, test } from 'vitest';
import { ToolCallExtras } from '../ToolCallExtras';
import { mergeSystemMessagesForProvider, remapMessageRolesForMiniMax } from './messages';
import {
  clampMaxTokensFromError,
  extractMaxTokensRange,
  normalizeMaxTokensFieldForOpenAIProvider,
} from './outputLimit';
import { convertToolChoice, filterOpenAIToolsForProvider, sanitizeToolsForGemini } from './tools';

const tool = (name: string, parameters: object = {}) => ({ type: 'function', function: { name, parameters } });

describe('tools', () => {
  // The rows differ in where the choice keeps its name, nested in "function" or at the top.
  // Removing a tool that was chosen resets the choice to "auto", while a choice of "Read" survives
  // the removal of "Skill". For deepseek nothing changes.
  test.each([
    ['openai', { function: { name: 'Skill' } }, ['Read', 'Write'], 'auto'],
    ['openai', { name: 'Read' }, ['Read', 'Write'], { name: 'Read' }],
    ['deepseek', { name: 'Skill' }, ['Read', 'Skill', 'Write'], { name: 'Skill' }],
  ])('for %s when %o is chosen', (provider, tool_choice, names, choice) => {
    const request = { tools: [tool('Read'), tool('Skill'), tool('Write')], tool_choice };
    filterOpenAIToolsForProvider(request, provider);
    expect([request.tools.map(one => one.function.name), request.tool_choice]).toEqual([names, choice]);
  });

  test('lose what Gemini refuses, at every depth', () => {
    // Here "contains", "properties" and "not" are also names of properties, which have to survive.
    // In the innermost schema the outer "not" is such a name and stays, while the "not" inside it
    // is a keyword and goes.
    const schema = () => ({
      type: 'object',
      additionalProperties: false,
      properties: {
        a: { anyOf: [{ type: 'string', const: 'x' }], default: 1 },
        contains: { type: 'string', examples: ['x'] },
        properties: { type: 'object', properties: { not: { type: 'string', not: {} } } },
      },
    });
    const request = { tools: [tool('a', schema()), { name: 'b', parameters: schema() }] };
    // The sanitizer writes into the request, so the comparison needs a copy from before the call.
    const before = structuredClone(request);
    sanitizeToolsForGemini(request, 'custom_0', 'https://relay.example');
    expect(request).toEqual(before);
    // The provider is still "custom_0", so the address alone makes the difference between this
    // call and the one before.
    sanitizeToolsForGemini(request, 'custom_0', 'https://generativelanguage.googleapis.com/v1');
    const clean = {
      type: 'object',
      properties: {
        a: { anyOf: [{ type: 'string' }], default: 1 },
        contains: { type: 'string' },
        properties: { type: 'object', properties: { not: { type: 'string' } } },
      },
    };
    // Both places for parameters are cleaned, inside "function" and directly on the tool. The
    // "default" of 1 stays, as it isn't among the refused keywords.
    expect(request).toEqual({ tools: [tool('a', clean), { name: 'b', parameters: clean }] });
  });

  test.each([
    [{ type: 'auto' }, 'auto'],
    [{ type: 'any' }, 'required'],
    [
      { type: 'tool', name: 'read' },
      { type: 'function', function: { name: 'read' } },
    ],
    ['auto', 'auto'],
  ])('are chosen by %o in the form of chat completions', (tool_choice, expected) => {
    const request = { tool_choice };
    convertToolChoice(request);
    expect(request.tool_choice).toEqual(expected);
  });
});

test('system messages become one, and those of a developer too where nobody knows the role', () => {
  const messages = [
    { role: 'developer', content: 'A' },
    { role: 'user', content: 'Hi.' },
    { role: 'system', content: 'B' },
  ];
  // The remapping changes roles inside the message objects, so without a clone the expected values
  // would change along with the request.
  const request = { messages: structuredClone(messages) };
  remapMessageRolesForMiniMax(request, 'openai');
  mergeSystemMessagesForProvider(request);
  // For openai the developer message keeps its role. That leaves "B" as the only system text, too
  // few for a merge.
  expect(request.messages).toEqual(messages);
  remapMessageRolesForMiniMax(request, 'minimax');
  mergeSystemMessagesForProvider(request);
  // Once "A" counts as a system text as well, both are joined in their order and put before the
  // user's message, though "B" came after it.
  expect(request.messages).toEqual([{ role: 'system', content: 'A\nB' }, messages[1]]);
});

describe('the output limit', () => {
  // The prefix "openai/" is cut off before the model's name is matched. The last row shows that
  // the name isn't enough: gpt-5 at another provider keeps max_tokens.
  test.each([
    ['openai', 'openai/o3-mini', { max_completion_tokens: 9 }],
    ['openai', 'gpt-4o', { max_tokens: 9 }],
    ['deepseek', 'gpt-5', { max_tokens: 9 }],
  ])('%s gets for %s as %o', (provider, model, expected) => {
    const request = { model, max_tokens: 9 };
    normalizeMaxTokensFieldForOpenAIProvider(request, provider);
    expect(request).toEqual({ model, ...expected });
  });

  // Covers the range in brackets, both forms of "between" and capital letters. The last message
  // has a range but doesn't mention max_tokens, so it yields null.
  test.each([
    ['Invalid max_tokens value, the valid range is [1, 100]', { min: 1, max: 100 }],
    ['MAX_TOKENS must be between 1 and 100', { min: 1, max: 100 }],
    ['max_tokens: between 1 - 100', { min: 1, max: 100 }],
    ['the range is [1, 100]', null],
  ])('is allowed by "%s" in %o', (message, range) => expect(extractMaxTokensRange(message)).toEqual(range));

  // A limit of 0 rises to 1 although the range begins at 0, and 100.5 is rounded down to 100 even
  // though it lies within the range.
  test.each([
    [500, '[1, 100]', 100],
    [50, '[1, 100]', 50],
    [0, '[0, 100]', 1],
    [100.5, '[1, 200]', 100],
  ])('%d moves into %s', (max_tokens, range, expected) => {
    const request = { max_tokens };
    // The return value tells whether the limit changed, so it is false only for the row with 50.
    expect(clampMaxTokensFromError(request, `max_tokens ${range}`)).toBe(expected !== max_tokens);
    expect(request.max_tokens).toBe(expected);
  });
});

describe('what belongs to a tool call', () => {
  // Sends a single call through the hydration and returns the extra content that it has
  // afterwards.
  const filled = (extras: ToolCallExtras, provider: string, call: object) => {
    const request = { messages: [{ tool_calls: [call] }] };
    extras.hydrateOpenAIRequestToolCalls(request, provider, 'https://x.example');
    return (request.messages[0]!.tool_calls[0] as { extra_content?: unknown }).extra_content;
  };
  const fallback = { google: { thought_signature: 'skip_thought_signature_validator' } };

  test('is remembered for any provider, and only Gemini gets something in place of what is lost', () => {
    // There is room for two calls, so the third id below pushes one out.
    const extras = new ToolCallExtras(2);
    const message = { tool_calls: [{ id: 'a', extra_content: 1 }] };
    extras.cacheToolCallExtraContentFromOpenAIResponse({ choices: [{ message }] });
    extras.cacheToolCallExtraContent('b', 2);
    extras.cacheToolCallExtraContent('a', 3);
    expect(filled(extras, 'x', { id: 'a' })).toBe(3);
    // Content that the call brings along wins over the remembered 3.
    expect(filled(extras, 'x', { id: 'a', extra_content: 4 })).toBe(4);
    extras.cacheToolCallExtraContent('c', 5);
    // "a" is dropped although it was written again after "b" and read since, so neither renews its
    // place.
    expect([filled(extras, 'x', { id: 'a' }), filled(extras, 'x', { id: 'b' })]).toEqual([undefined, 2]);
    expect(filled(extras, 'gemini', { id: 'a' })).toEqual(fallback);
  });
});

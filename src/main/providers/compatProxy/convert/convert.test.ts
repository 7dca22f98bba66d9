/*
 * Checks the four whole-body conversions between Messages, chat completions and the Responses API,
 * in both directions. Most cases are rows of a table with a title, an input and the expected
 * result, built with small helpers that wrap blocks into a message. Cases compared with toEqual
 * also fail when a conversion adds a defined field that isn't listed, while those with
 * toMatchObject check the listed fields only. No network or shared state is involved, so the cases
 * can run in any order.
 */
import { describe, expect, test } from 'vitest';
import { anthropicToOpenAI } from './anthropicToOpenAI';
import { convertChatCompletionsRequestToResponsesRequest } from './chatToResponses';
import { openAIToAnthropic } from './openAIToAnthropic';
import { convertResponsesToOpenAIResponse } from './responsesToChat';

/** As it goes out: without the fields that JSON leaves out. */
const asSent = (value: unknown) => JSON.parse(JSON.stringify(value));

/**
 * The helpers take blocks as arguments, so a call without any makes a message with an empty
 * content list.
 */
const user = (...content: object[]) => ({ messages: [{ role: 'user', content }] });
const assistant = (...content: object[]) => ({ messages: [{ role: 'assistant', content }] });
const text = (words: string) => ({ type: 'text', text: words });

describe('a message becomes a request for chat completions', () => {
  // A row passes only if the request holds nothing but messages, so it also shows that absent
  // tools, limits and model add no fields. "No blocks" and "empty blocks only" differ on purpose:
  // an empty list gives a message with null content, but a list whose only text is empty gives no
  // message. In the picture row, the image without a media type falls back to PNG and the one with
  // just a URL is dropped.
  test.each<[string, unknown, unknown]>([
    ['an empty system text', { system: '' }, []],
    [
      'system blocks',
      { system: [text('A'), text('B')] },
      [
        { role: 'system', content: 'A' },
        { role: 'system', content: 'B' },
      ],
    ],
    [
      'tool results before the text beside them',
      user(
        text('Go on.'),
        { type: 'tool_result', tool_use_id: 'a', content: [text('x')] },
        { type: 'tool_result', tool_use_id: 'b' },
      ),
      [
        { role: 'tool', tool_call_id: 'a', content: '[{"type":"text","text":"x"}]' },
        { role: 'tool', tool_call_id: 'b', content: '""' },
        { role: 'user', content: 'Go on.' },
      ],
    ],
    ['no blocks', user(), [{ role: 'user', content: null }]],
    ['empty blocks only', user(text('')), []],
    [
      'text and a picture',
      user(text('Look.'), { type: 'image', source: { data: 'AAAA' } }, { type: 'image', source: { url: 'https://x' } }),
      [
        {
          role: 'user',
          content: [text('Look.'), { type: 'image_url', image_url: { url: 'data:image/png;base64,AAAA' } }],
        },
      ],
    ],
    [
      'a call with the signature that belongs to it',
      assistant(text('Hm.'), { type: 'tool_use', id: 'a', name: 'read', thought_signature: 's' }),
      [
        {
          role: 'assistant',
          content: 'Hm.',
          tool_calls: [
            {
              id: 'a',
              type: 'function',
              function: { name: 'read', arguments: '{}' },
              extra_content: { google: { thought_signature: 's' } },
            },
          ],
        },
      ],
    ],
    [
      'thoughts of the assistant',
      assistant({ type: 'thinking', thinking: 'So' }),
      [{ role: 'assistant', content: null, reasoning_content: 'So' }],
    ],
    ['thoughts of anybody else', user({ type: 'thinking', thinking: 'So' }), []],
  ])('%s', (_, request, messages) => expect(asSent(anthropicToOpenAI(request))).toEqual({ messages }));

  test('with its tools and limits', () => {
    // The same schema is used as a property, as items and inside anyOf, to show where the format
    // is removed and where it stays.
    const url = { type: 'string', format: 'uri' };
    const request = {
      model: 'm',
      max_tokens: 5,
      stop_sequences: ['x'],
      metadata: { user_id: 'u' },
      tool_choice: { type: 'any' },
      tools: [
        { type: 'BatchTool', name: 'batch' },
        { name: 'open', input_schema: { type: 'object', properties: { url, all: { items: url, anyOf: [url] } } } },
        { name: 'close' },
      ],
    };
    // BatchTool and metadata are gone, and stop_sequences has become stop. The tool without an
    // input schema still gets an empty parameters object. Descriptions are undefined here, and
    // asSent drops them.
    expect(asSent(anthropicToOpenAI(request))).toEqual({
      model: 'm',
      messages: [],
      max_tokens: 5,
      stop: ['x'],
      tools: [
        {
          type: 'function',
          function: {
            name: 'open',
            parameters: {
              type: 'object',
              properties: { url: { type: 'string' }, all: { items: { type: 'string' }, anyOf: [url] } },
            },
          },
        },
        { type: 'function', function: { name: 'close', parameters: {} } },
      ],
      tool_choice: { type: 'any' },
    });
  });
});

test('an answer of chat completions becomes a message', () => {
  // Extra fields go inside the function, which is one of the places where the normalizer looks for
  // a signature.
  const call = (more: object) => ({ id: 'a', function: { name: 'read', ...more } });
  // The input is untidy in several ways: an empty text that must vanish, arguments that don't
  // parse and must become an empty object, a token count given as text, and no completion count at
  // all, which must read as 0.
  const answer = {
    id: 'x',
    model: 'm',
    choices: [
      {
        finish_reason: 'tool_calls',
        message: {
          reasoning: 'So',
          content: [text('One'), text('')],
          tool_calls: [call({ arguments: '{"path":"a"}', thought_signature: 's' }), call({ arguments: 'no JSON' })],
        },
      },
    ],
    usage: { prompt_tokens: '12' },
  };
  // Both calls share an id, and both must come through; the conversion doesn't merge duplicates.
  const use = { type: 'tool_use', id: 'a', name: 'read' };
  expect(openAIToAnthropic(answer)).toEqual({
    id: 'x',
    type: 'message',
    role: 'assistant',
    content: [
      { type: 'thinking', thinking: 'So' },
      text('One'),
      { ...use, input: { path: 'a' }, extra_content: { google: { thought_signature: 's' } } },
      { ...use, input: {} },
    ],
    model: 'm',
    stop_reason: 'tool_use',
    stop_sequence: null,
    usage: { input_tokens: 12, output_tokens: 0 },
  });
  // A body that is no object must still give a well-formed message, with a null stop reason
  // instead of an empty one.
  expect(openAIToAnthropic(null)).toMatchObject({ content: [], stop_reason: null });
});

describe('a request for chat completions becomes one for the Responses API', () => {
  // Here the extra fields go beside the function, not inside it, so that call_id can be set. The
  // empty arguments must come out as an empty JSON object.
  const call = (id: string, more: object = {}) => ({ id, function: { name: 'read', arguments: '' }, ...more });
  test('with an output for every call', () => {
    // The three calls cover three cases. "a" has an output; "item" is known by its call_id "b",
    // whose output is empty and so counts as missing; the last has no id and is dropped. The stop
    // field must disappear, since the conversion doesn't pick it.
    const request = {
      model: 'm',
      max_tokens: 4_096,
      stop: ['x'],
      messages: [
        { role: 'system', content: 'A' },
        { role: 'system', content: 'B' },
        { role: 'user', content: [text('Look.'), { type: 'image_url', image_url: 'https://x' }] },
        { role: 'assistant', content: 'Hm.', tool_calls: [call('a'), call('item', { call_id: 'b' }), call('')] },
        { role: 'tool', tool_call_id: 'a', content: 'found' },
        { role: 'tool', tool_call_id: 'b', content: '' },
      ],
    };
    const error = 'Missing tool output for function call "b" (read). Auto-closed by compatibility proxy.';
    // The item order matters: text, then calls, then the real output, then the added one.
    expect(convertChatCompletionsRequestToResponsesRequest(request)).toEqual({
      model: 'm',
      max_output_tokens: 4_096,
      instructions: 'A\n\nB',
      input: [
        {
          role: 'user',
          content: [
            { type: 'input_text', text: 'Look.' },
            { type: 'input_image', image_url: 'https://x' },
          ],
        },
        { role: 'assistant', content: [{ type: 'output_text', text: 'Hm.' }] },
        { type: 'function_call', call_id: 'a', name: 'read', arguments: '{}' },
        { type: 'function_call', call_id: 'b', name: 'read', arguments: '{}' },
        { type: 'function_call_output', call_id: 'a', output: 'found' },
        { type: 'function_call_output', call_id: 'b', output: JSON.stringify({ error }) },
      ],
    });
  });

  // The rows cover a plain string, the "any" of the Messages form, and a named tool in both its
  // flat and its nested form.
  test.each([
    ['auto', 'auto'],
    [{ type: 'any' }, 'required'],
    [
      { type: 'tool', name: 'read' },
      { type: 'function', name: 'read' },
    ],
    [
      { type: 'function', function: { name: 'read' } },
      { type: 'function', name: 'read' },
    ],
  ])('with the tool choice %o', (tool_choice, expected) => {
    // The string among the tools is no object and must be filtered out, while web_search must pass
    // as it is. The nested name and strict flag must move up beside the type.
    const tools = [{ type: 'function', function: { name: 'read', strict: true } }, { type: 'web_search' }, 'none'];
    // The input list is present even when the request has no messages.
    expect(convertChatCompletionsRequestToResponsesRequest({ tools, tool_choice })).toEqual({
      tools: [{ type: 'function', name: 'read', strict: true }, { type: 'web_search' }],
      tool_choice: expected,
      input: [],
    });
  });
});

describe('an answer of the Responses API becomes one of chat completions', () => {
  // Each text becomes a part of one message item, so said('A', 'B') is one item with two parts.
  const said = (...texts: string[]) => ({
    type: 'message',
    content: texts.map(words => ({ type: 'output_text', text: words })),
  });
  // Each response is wrapped in a field, as in a stream event, so the unwrapping is tested too.
  // One text must give a string and two a list. An incomplete response counts as cut only for a
  // token limit; any other reason gives "stop".
  test.each<[string, object, object]>([
    ['with one text', { output: [said('A')] }, { finish_reason: 'stop', message: { content: 'A' } }],
    ['with two', { output: [said('A', 'B')] }, { message: { content: [text('A'), text('B')] } }],
    [
      'with thoughts and a call',
      {
        output: [
          { type: 'reasoning', summary: [{ text: 'So' }, { text: ' so' }] },
          { type: 'function_call', id: 'item', call_id: 'a', name: 'read', arguments: '{}' },
        ],
      },
      {
        finish_reason: 'tool_calls',
        message: { content: null, reasoning_content: 'So so', tool_calls: [{ id: 'a', function: { name: 'read' } }] },
      },
    ],
    [
      'that was cut',
      { status: 'incomplete', incomplete_details: { reason: 'max_output_tokens' } },
      { finish_reason: 'length' },
    ],
    ['that was refused', { status: 'incomplete', incomplete_details: { reason: 'x' } }, { finish_reason: 'stop' }],
  ])('%s', (_, response, choice) =>
    expect(convertResponsesToOpenAIResponse({ response })).toMatchObject({ choices: [choice] }),
  );
});

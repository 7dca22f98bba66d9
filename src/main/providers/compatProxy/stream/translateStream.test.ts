import type { ReadableStream } from 'node:stream/web';
import { describe, expect, test } from 'vitest';
import { ToolCallExtras } from '../ToolCallExtras';
import { translateStream, type UpstreamApiType } from './translateStream';

type Packet = string | object;

/** The wire, cut into small pieces that part lines and characters. */
function wireOf(packets: Packet[]): ReadableStream<Uint8Array> {
  const lines = packets.map(packet =>
    typeof packet === 'string' ? packet : `data: ${JSON.stringify(packet)}\r\n\r\n`,
  );
  const bytes = Buffer.from(lines.join(''));
  const pieces = Array.from({ length: Math.ceil(bytes.length / 7) }, (_, at) => bytes.subarray(at * 7, at * 7 + 7));
  return new Blob(pieces).stream() as ReadableStream<Uint8Array>;
}

/** The events in short: the blocks with their index and content, then the end. */
async function translated(packets: Packet[], apiType: UpstreamApiType = 'chat_completions'): Promise<string[]> {
  const seen: string[] = [];
  try {
    for await (const text of translateStream(wireOf(packets), apiType, new ToolCallExtras())) {
      for (const [, data] of text.matchAll(/^event: .*\ndata: (.*)\n\n/gm)) seen.push(inShort(JSON.parse(data!)));
    }
  } catch (error) {
    seen.push(`failed: ${(error as Error).message}`);
  }
  return seen;
}

function inShort({ type, index, message, content_block, delta, usage }: any): string {
  if (type === 'message_start') return `start ${message.id} ${message.model}`;
  if (type === 'content_block_start') {
    return [index, content_block.type, content_block.id, content_block.name]
      .filter(part => part !== undefined)
      .join(' ');
  }
  if (type === 'content_block_delta') return `${index} + ${delta.text ?? delta.thinking ?? delta.partial_json}`;
  if (type === 'content_block_stop') return `${index} stop`;
  if (type === 'message_delta') return `${delta.stop_reason} ${usage.input_tokens} ${usage.output_tokens}`;
  return type;
}

const DONE = 'data: [DONE]\n\n';
const chunk = (delta: object, more: object = {}) => ({ id: 'x', model: 'm', choices: [{ delta, ...more }] });
const finish = (finish_reason: string) => chunk({}, { finish_reason });
const piece = (index: number, input: string, id?: string, name?: string) =>
  chunk({ tool_calls: [{ index, id, function: { name, arguments: input } }] });

describe('chunks of chat completions', () => {
  test.each<[string, Packet[], string[]]>([
    [
      'thoughts and text',
      [
        chunk({ reasoning_content: 'So' }),
        ': a comment\n\n',
        chunk({ content: '你' }),
        'data: no JSON\n\n',
        chunk({ content: '好' }),
        { ...finish('stop'), usage: { prompt_tokens: 3, completion_tokens: 2 } },
        DONE,
      ],
      [
        'start x m',
        '0 thinking',
        '0 + So',
        '0 stop',
        '1 text',
        '1 + 你',
        '1 + 好',
        '1 stop',
        'end_turn 3 2',
        'message_stop',
      ],
    ],
    [
      'calls one after another',
      [
        piece(0, '{"a"', 'p', 'read'),
        piece(0, ':1}'),
        piece(1, '{"b"', 'q', 'write'),
        piece(1, ':2}'),
        finish('tool_calls'),
      ],
      [
        'start x m',
        '0 tool_use p read',
        '0 + {"a"',
        '0 + :1}',
        '0 stop',
        '1 tool_use q write',
        '1 + {"b"',
        '1 + :2}',
        '1 stop',
        'tool_use 0 0',
        'message_stop',
      ],
    ],
    [
      'calls whose pieces alternate',
      [
        piece(0, '', 'p', 'read'),
        piece(1, '{"b"', 'q', 'write'),
        piece(0, '{"a"'),
        piece(1, ':2}'),
        piece(0, ':1}'),
        finish('tool_calls'),
        DONE,
      ],
      [
        'start x m',
        '0 tool_use p read',
        '0 + {"a"',
        '0 + :1}',
        '0 stop',
        '1 tool_use q write',
        '1 + {"b":2}',
        '1 stop',
        'tool_use 0 0',
        'message_stop',
      ],
    ],
    [
      'calls under one index',
      [piece(0, '{}', 'p', 'read'), piece(0, '{}', 'q', 'read'), finish('tool_calls')],
      [
        'start x m',
        '0 tool_use p read',
        '0 + {}',
        '0 stop',
        '1 tool_use q read',
        '1 + {}',
        '1 stop',
        'tool_use 0 0',
        'message_stop',
      ],
    ],
    [
      'a call without a name',
      [piece(0, '{}'), finish('tool_calls')],
      ['start x m', '0 tool_use tool_call_0 tool', '0 + {}', '0 stop', 'tool_use 0 0', 'message_stop'],
    ],
    ['an error and nothing else', [{ error: { message: 'busy' } }], ['failed: busy']],
    [
      'an end in the middle',
      [chunk({ content: 'Hal' })],
      ['start x m', '0 text', '0 + Hal', 'failed: The upstream stream ended before the answer was complete'],
    ],
  ])('%s', async (_, packets, expected) => expect(await translated(packets)).toEqual(expected));
});

const event = (type: string, more: object = {}) => `event: ${type}\ndata: ${JSON.stringify({ type, ...more })}\n\n`;
const response = { id: 'r', model: 'm' };
const functionCall = { type: 'function_call', call_id: 'p', id: 'item', name: 'read' };
const usage = { input_tokens: 12, output_tokens: 3 };

describe('events of the Responses API', () => {
  test.each<[string, Packet[], string[]]>([
    [
      'text',
      [
        event('response.created', { response }),
        event('response.output_text.delta', { delta: 'Hal' }),
        event('response.output_text.delta', { delta: 'lo' }),
        event('response.completed', { response: { ...response, usage } }),
      ],
      ['start r m', '0 text', '0 + Hal', '0 + lo', '0 stop', 'end_turn 12 3', 'message_stop'],
    ],
    [
      'a call in pieces, known by different ids',
      [
        event('response.created', { response }),
        event('response.output_item.added', { output_index: 1, item: { ...functionCall, call_id: undefined } }),
        event('response.function_call_arguments.delta', { item_id: 'item', delta: '{"a"' }),
        event('response.function_call_arguments.delta', { output_index: 1, delta: ':1}' }),
        event('response.function_call_arguments.done', { item_id: 'item' }),
        event('response.completed', { response: { ...response, output: [{ type: 'reasoning' }, functionCall] } }),
      ],
      ['start r m', '0 tool_use item read', '0 + {"a":1}', '0 stop', 'tool_use 0 0', 'message_stop'],
    ],
    [
      'everything at the end',
      [
        event('response.completed', {
          response: {
            ...response,
            output: [
              { type: 'reasoning', summary: [{ text: 'So' }] },
              { type: 'message', content: [{ type: 'output_text', text: 'Hi' }] },
              functionCall,
            ],
          },
        }),
      ],
      [
        'start r m',
        '0 thinking',
        '0 + So',
        '0 stop',
        '1 text',
        '1 + Hi',
        '1 stop',
        '2 tool_use p read',
        '2 + {}',
        '2 stop',
        'tool_use 0 0',
        'message_stop',
      ],
    ],
    [
      'an answer that was cut',
      [
        event('response.output_text.delta', { delta: 'Hal', response_id: 'r', model: 'm' }),
        event('response.incomplete', {
          response: { status: 'incomplete', incomplete_details: { reason: 'max_output_tokens' } },
        }),
      ],
      ['start r m', '0 text', '0 + Hal', '0 stop', 'max_tokens 0 0', 'message_stop'],
    ],
    [
      'a failed answer',
      [event('response.failed', { response: { ...response, status: 'failed', error: { message: 'broken' } } })],
      ['failed: broken'],
    ],
  ])('%s', async (_, packets, expected) => expect(await translated(packets, 'responses')).toEqual(expected));
});

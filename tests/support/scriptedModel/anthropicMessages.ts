/*
 * Puts scripted answers into the format of Anthropic's Messages API, as a stream of events or as
 * one whole message. In a stream, content lies in numbered blocks that must be opened and closed,
 * so `speech` keeps the number and the kind of the open block between calls. Its methods return
 * text to send, and have to be called in the order in which the answer is told.
 */
import { type Dialect, type Finish, sse, type Usage } from './turns';

const stopReasons: Record<Finish, string> = {
  stop: 'end_turn',
  toolCalls: 'tool_use',
  length: 'max_tokens',
  contentFilter: 'refusal',
};

/**
 * Here `input_tokens` leaves out what came from the cache: an input of 100 with 30 cached becomes
 * 70 and 30.
 */
const usageOf = ({ input, output, cached = 0 }: Usage) => ({
  input_tokens: input - cached,
  cache_read_input_tokens: cached,
  cache_creation_input_tokens: 0,
  output_tokens: output,
});

const errorTypes: Record<number, string> = {
  400: 'invalid_request_error',
  401: 'authentication_error',
  403: 'permission_error',
  404: 'not_found_error',
  429: 'rate_limit_error',
  529: 'overloaded_error',
};

/**
 * Broken arguments stay as text, so a script can contain them without failing here.
 */
const inputOf = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
};

export const anthropicMessages: Dialect = {
  speech(model) {
    const event = (type: string, fields: object) => sse({ type, ...fields }, type);
    // Raised before each new block, so the first is 0. Thinking, then text, then a tool call get
    // 0, 1 and 2.
    let index = -1;
    let open: 'text' | 'thinking' | undefined;

    const close = () => {
      if (!open) return '';
      open = undefined;
      return event('content_block_stop', { index });
    };
    // Pieces of the same kind continue the open block. Another kind closes it first, as blocks may
    // not overlap.
    const enter = (kind: 'text' | 'thinking') => {
      if (open === kind) return '';
      const before = close();
      index++;
      open = kind;
      const content_block = kind === 'text' ? { type: 'text', text: '' } : { type: kind, thinking: '', signature: '' };
      return before + event('content_block_start', { index, content_block });
    };
    const delta = (fields: object) => event('content_block_delta', { index, delta: fields });

    return {
      begin: () =>
        event('message_start', {
          message: {
            id: 'msg_scripted',
            type: 'message',
            role: 'assistant',
            model,
            content: [],
            stop_reason: null,
            stop_sequence: null,
            usage: usageOf({ input: 0, output: 0 }),
          },
        }),
      text: text => enter('text') + delta({ type: 'text_delta', text }),
      thinking: thinking => enter('thinking') + delta({ type: 'thinking_delta', thinking }),
      // Belongs to the open thinking block and ends it, so it comes after `thinking`. Later
      // thinking starts a new block.
      signature: signature => delta({ type: 'signature_delta', signature }) + close(),
      tool({ id, name, input }) {
        const before = close();
        index++;
        // Arguments come in two pieces, so that a client has to join them before parsing:
        // `{"a":1}` is sent as `{"a"` and `:1}`.
        const half = Math.ceil(input.length / 2);
        return (
          before +
          event('content_block_start', { index, content_block: { type: 'tool_use', id, name, input: {} } }) +
          delta({ type: 'input_json_delta', partial_json: input.slice(0, half) }) +
          delta({ type: 'input_json_delta', partial_json: input.slice(half) }) +
          event('content_block_stop', { index })
        );
      },
      end: (finish, usage) =>
        close() +
        event('message_delta', {
          delta: { stop_reason: stopReasons[finish], stop_sequence: null },
          usage: usageOf(usage),
        }) +
        event('message_stop', {}),
    };
  },
  whole: (model, { text, thinking, tools, finish, usage }) => ({
    id: 'msg_scripted',
    type: 'message',
    role: 'assistant',
    model,
    content: [
      ...(thinking ? [{ type: 'thinking', thinking, signature: '' }] : []),
      ...(text ? [{ type: 'text', text }] : []),
      ...tools.map(({ id, name, input }) => ({ type: 'tool_use', id, name, input: inputOf(input) })),
    ],
    stop_reason: stopReasons[finish],
    stop_sequence: null,
    usage: usageOf(usage),
  }),
  // A status that is not in the table, such as 500, becomes `api_error`.
  error: (status, message) => ({ type: 'error', error: { type: errorTypes[status] ?? 'api_error', message } }),
};

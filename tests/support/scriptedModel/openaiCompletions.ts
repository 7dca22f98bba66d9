/*
 * Renders answers as chat completions, either as a series of chunks or as one object. Each call of
 * `speech` starts its own count of tool calls, so one speech serves one answer. Its methods only
 * return text; the caller writes it in the order of the calls, from `begin` to `end`.
 */
import { type Dialect, type Finish, sse, type Usage } from './turns';

const finishReasons: Record<Finish, string> = {
  stop: 'stop',
  toolCalls: 'tool_calls',
  length: 'length',
  contentFilter: 'content_filter',
};

/**
 * Cached tokens are part of the input and are not added again: input 50, cached 20 and output 7
 * make a total of 57.
 */
const usageOf = ({ input, output, cached = 0 }: Usage) => ({
  prompt_tokens: input,
  completion_tokens: output,
  total_tokens: input + output,
  prompt_tokens_details: { cached_tokens: cached },
});

export const openaiCompletions: Dialect = {
  speech(model) {
    const head = { id: 'chatcmpl-scripted', object: 'chat.completion.chunk', created: 1, model };
    const delta = (fields: object) => sse({ ...head, choices: [{ index: 0, delta: fields, finish_reason: null }] });
    let calls = 0;
    return {
      begin: () => delta({ role: 'assistant', content: '' }),
      text: content => delta({ content }),
      thinking: reasoning_content => delta({ reasoning_content }),
      // Writes nothing, as a signature of thinking has no field in these chunks; that of a tool
      // call goes out with the call.
      signature: () => '',
      tool({ id, name, input, signature }) {
        // Ties the three chunks of a call together, since only the first carries the id and name.
        const index = calls++;
        // Arguments come in two halves so that the client has to join them: `{"path":"a"}` is sent
        // as 6 and 6 characters.
        const half = Math.ceil(input.length / 2);
        const extra = signature && { extra_content: { google: { thought_signature: signature } } };
        return (
          delta({ tool_calls: [{ index, id, type: 'function', function: { name, arguments: '' }, ...extra }] }) +
          delta({ tool_calls: [{ index, function: { arguments: input.slice(0, half) } }] }) +
          delta({ tool_calls: [{ index, function: { arguments: input.slice(half) } }] })
        );
      },
      // The reason to finish comes first, then the usage in a chunk without choices, then the end
      // mark.
      end: (finish, usage) =>
        sse({ ...head, choices: [{ index: 0, delta: {}, finish_reason: finishReasons[finish] }] }) +
        sse({ ...head, choices: [], usage: usageOf(usage) }) +
        'data: [DONE]\n\n',
    };
  },
  whole: (model, { text, thinking, tools, finish, usage }) => ({
    id: 'chatcmpl-scripted',
    object: 'chat.completion',
    created: 1,
    model,
    choices: [
      {
        index: 0,
        message: {
          role: 'assistant',
          content: text,
          ...(thinking && { reasoning_content: thinking }),
          ...(tools.length && {
            tool_calls: tools.map(({ id, name, input }) => ({
              id,
              type: 'function',
              function: { name, arguments: input },
            })),
          }),
        },
        finish_reason: finishReasons[finish],
      },
    ],
    usage: usageOf(usage),
  }),
  error: (status, message) => ({ error: { message, type: status < 500 ? 'invalid_request_error' : 'server_error' } }),
};

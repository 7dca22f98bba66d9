/*
 * Renders answers in the format of the Responses API, where a stream is a series of output items
 * that are opened, filled and closed. `index` and `open` hold the current position: text and
 * thinking go through `enter`, which closes an item of the other kind before it opens a new one,
 * and a tool call closes whatever is open. Thinking, text and a tool call thus become `rs_0`,
 * `msg_1` and `fc_2`. One speech serves one answer, and `end` must come last, as it closes the
 * item that is still open.
 */
import { type Answer, type Dialect, type Finish, sse, type Usage } from './turns';

const usageOf = ({ input, output, cached = 0 }: Usage) => ({
  input_tokens: input,
  input_tokens_details: { cached_tokens: cached },
  output_tokens: output,
  output_tokens_details: { reasoning_tokens: 0 },
  total_tokens: input + output,
});

/**
 * The status also names the last event of a stream: `length` leads to `response.incomplete`, and
 * `toolCalls` to `response.completed`.
 */
const outcome = (finish: Finish) =>
  finish === 'length' || finish === 'contentFilter'
    ? {
        status: 'incomplete',
        incomplete_details: { reason: finish === 'length' ? 'max_output_tokens' : 'content_filter' },
      }
    : { status: 'completed', incomplete_details: null };

const message = (id: string, text: string) => ({
  type: 'message',
  id,
  role: 'assistant',
  status: 'completed',
  content: [{ type: 'output_text', text, annotations: [] }],
});

const functionCall = (id: string, call: Answer['tools'][number]) => ({
  type: 'function_call',
  id,
  call_id: call.id,
  name: call.name,
  arguments: call.input,
  status: 'completed',
});

export const openaiResponses: Dialect = {
  speech(model) {
    const response = { id: 'resp_scripted', object: 'response', created_at: 1, model, output: [] };
    const event = (type: string, fields: object) => sse({ type, ...fields }, type);
    // Raised before each new item, so the first one has position 0.
    let index = -1;
    // The text is gathered because the closing event repeats it whole. Tool calls never stand
    // here, as they are opened and closed in one go.
    let open: { kind: 'message' | 'reasoning'; id: string; text: string } | undefined;

    // Returns the closing events of the open item, or nothing if there is none. It reads `index`,
    // so it must run before the index is raised for the next item. The signature matters only for
    // reasoning; without one, `encrypted_content` is null.
    const close = (signature?: string) => {
      if (!open) return '';
      const { kind, id, text } = open;
      open = undefined;
      if (kind === 'message')
        return event('response.output_item.done', { output_index: index, item: message(id, text) });
      return (
        event('response.reasoning_summary_part.done', { item_id: id, output_index: index, summary_index: 0 }) +
        event('response.output_item.done', {
          output_index: index,
          item: {
            type: 'reasoning',
            id,
            summary: [{ type: 'summary_text', text }],
            encrypted_content: signature ?? null,
          },
        })
      );
    };

    const enter = (kind: 'message' | 'reasoning') => {
      // Further deltas of the same kind stay in the same item, even across parts of the script.
      // After a signature nothing is open, so more thinking starts a new item.
      if (open?.kind === kind) return '';
      const before = close();
      index++;
      const id = `${kind === 'message' ? 'msg' : 'rs'}_${index}`;
      open = { kind, id, text: '' };
      const item =
        kind === 'message'
          ? { type: 'message', id, role: 'assistant', status: 'in_progress', content: [] }
          : { type: 'reasoning', id, summary: [], encrypted_content: null };
      const part = kind === 'reasoning' && { item_id: id, output_index: index, summary_index: 0 };
      return (
        before +
        event('response.output_item.added', { output_index: index, item }) +
        (part ? event('response.reasoning_summary_part.added', part) : '')
      );
    };

    return {
      begin: () => event('response.created', { response: { ...response, status: 'in_progress' } }),
      text(delta) {
        const before = enter('message');
        // `enter` has left an item open, whether it was new or not.
        open!.text += delta;
        return before + event('response.output_text.delta', { item_id: open!.id, output_index: index, delta });
      },
      thinking(delta) {
        const before = enter('reasoning');
        open!.text += delta;
        const place = { item_id: open!.id, output_index: index, summary_index: 0 };
        return before + event('response.reasoning_summary_text.delta', { ...place, delta });
      },
      signature: value => close(value),
      tool(call) {
        const before = close();
        index++;
        // The item has an id of its own, by which the events refer to it; the id of the call
        // travels as `call_id`.
        const item = functionCall(`fc_${index}`, call);
        const place = { item_id: item.id, output_index: index };
        // The item is announced with empty arguments, gets them in a single delta, and is then
        // repeated complete.
        return (
          before +
          event('response.output_item.added', {
            output_index: index,
            item: { ...item, arguments: '', status: 'in_progress' },
          }) +
          event('response.function_call_arguments.delta', { ...place, delta: call.input }) +
          event('response.function_call_arguments.done', { ...place, arguments: call.input }) +
          event('response.output_item.done', { output_index: index, item })
        );
      },
      end(finish, usage) {
        const { status, incomplete_details } = outcome(finish);
        return (
          close() +
          event(`response.${status}`, {
            response: { ...response, status, incomplete_details, usage: usageOf(usage) },
          })
        );
      },
    };
  },
  // Empty thinking or text gives no item. Tool ids count from `fc_0` here whatever stands before
  // them, unlike in a stream, where they follow the position.
  whole: (model, { text, thinking, tools, finish, usage }) => ({
    id: 'resp_scripted',
    object: 'response',
    created_at: 1,
    model,
    error: null,
    ...outcome(finish),
    output: [
      ...(thinking ? [{ type: 'reasoning', id: 'rs_0', summary: [{ type: 'summary_text', text: thinking }] }] : []),
      ...(text ? [message('msg_0', text)] : []),
      ...tools.map((call, at) => functionCall(`fc_${at}`, call)),
    ],
    usage: usageOf(usage),
  }),
  error: (status, message) => ({
    error: { message, type: status < 500 ? 'invalid_request_error' : 'server_error', param: null, code: null },
  }),
};

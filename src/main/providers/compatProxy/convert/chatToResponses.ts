/*
 * Builds a Responses API request from a chat completions request. System messages leave the
 * conversation and are joined into the instructions, while the others become a flat list of input
 * items in which tool calls and their outputs stand beside the messages. A last pass over that
 * list closes the calls that got no output. Tools and the tool choice are flattened, so that a
 * function's name sits next to its type.
 */
import { isRecord, recordOf } from '@shared/json';
import { normalizeToolCallExtraContent, withExtraContent } from './extraContent';
import { type Fields, normalizeFunctionArguments, pick, toArray, toNumber, toText } from './fields';

/** Converts a request for chat completions into one for the Responses API. */
export function convertChatCompletionsRequestToResponsesRequest(chat: Fields): Fields {
  const tools = normalizeResponsesToolsFromChat(chat.tools);
  const limits = [chat.max_output_tokens, chat.max_completion_tokens, chat.max_tokens];
  // The first finite number wins, in the order of the list above. A limit given as text, such as
  // "4096", is skipped.
  const limit = limits.find(value => toNumber(value) !== null);
  const messages = toArray(chat.messages).filter(isRecord);
  const instructions = messages
    .filter(({ role }) => role === 'system')
    .map(({ content }) => extractTextFromChatContent(content))
    .filter(Boolean);
  return {
    ...pick(chat, 'model', 'stream', 'temperature', 'top_p'),
    ...(tools.length > 0 && { tools }),
    ...(chat.tool_choice !== undefined && { tool_choice: normalizeResponsesToolChoiceFromChat(chat.tool_choice) }),
    ...(limit !== undefined && { max_output_tokens: limit }),
    ...(instructions.length > 0 && { instructions: instructions.join('\n\n') }),
    input: withAllOutputs(messages.flatMap(toInputItems)),
  };
}

function toInputItems({ role, content, tool_call_id, tool_calls }: Fields): Fields[] {
  // System texts have already gone into the instructions; keeping them here would send them twice.
  if (role === 'system') return [];
  if (role === 'tool') {
    const output = typeof content === 'string' ? content : JSON.stringify(content ?? '');
    const callId = toText(tool_call_id);
    // An output that is an empty string is dropped, so withAllOutputs later closes its call with
    // an error text. Null content survives, because it is stringified to two quote characters.
    return callId && output ? [{ type: 'function_call_output', call_id: callId, output }] : [];
  }
  if (role === 'assistant') {
    const text = extractTextFromChatContent(content);
    // The assistant's words go before its calls, as output_text; the other roles use input_text.
    const said = text ? [{ role, content: [{ type: 'output_text', text }] }] : [];
    return [...said, ...toArray(tool_calls).map(recordOf).flatMap(toFunctionCall)];
  }
  const parts = convertUserChatContentToResponsesInput(content);
  return parts.length ? [{ role: toText(role) || 'user', content: parts }] : [];
}

function toFunctionCall(call: Fields): Fields[] {
  const { name, arguments: input } = recordOf(call.function);
  // A call_id is preferred because the outputs refer to it; the plain id stands in when there is
  // none.
  const callId = toText(call.call_id) || toText(call.id);
  if (!callId || !toText(name)) return [];
  const item = {
    type: 'function_call',
    call_id: callId,
    name,
    arguments: normalizeFunctionArguments(input) || '{}',
    ...withExtraContent(normalizeToolCallExtraContent(call)),
  };
  return [item];
}

/** Adds an output for each call without one. Otherwise the API would refuse the whole conversation. */
function withAllOutputs(items: Fields[]): Fields[] {
  // Calls are collected in a first pass and crossed off in a second, so an output counts wherever
  // it stands in the list. An id used by two calls is kept once and gets one output.
  const open = new Map<unknown, unknown>();
  for (const { type, call_id, name } of items) if (type === 'function_call') open.set(call_id, name);
  for (const { type, call_id } of items) if (type === 'function_call_output') open.delete(call_id);
  const missing = [...open].map(([callId, name]) => {
    const error = `Missing tool output for function call "${callId}" (${name}). Auto-closed by compatibility proxy.`;
    return { type: 'function_call_output', call_id: callId, output: JSON.stringify({ error }) };
  });
  // The added outputs go to the end. With calls "a" and "b" and an output for "a" only, the list
  // grows by one item, for "b".
  return [...items, ...missing];
}

function extractTextFromChatContent(content: unknown): string {
  if (typeof content === 'string') return content;
  return toArray(content)
    .map(part => toText(recordOf(part).text))
    .join('');
}

function convertUserChatContentToResponsesInput(content: unknown): Fields[] {
  const parts = typeof content === 'string' ? [{ type: 'text', text: content }] : toArray(content).map(recordOf);
  return parts.flatMap(({ type, text, image_url }: Fields): Fields[] => {
    if (type === 'text') return toText(text) ? [{ type: 'input_text', text }] : [];
    // The image may be an object with a url or the URL itself.
    const url = toText(recordOf(image_url).url) || toText(image_url);
    return type === 'image_url' && url ? [{ type: 'input_image', image_url: url }] : [];
  });
}

/** Accepts tools with their function inside, and tools that are the function themselves. */
function normalizeResponsesToolsFromChat(tools: unknown): Fields[] {
  return toArray(tools)
    .filter(isRecord)
    .flatMap(tool => {
      // Tools of other types pass unchanged, since they have no function to unpack.
      if (tool.type !== 'function') return [tool];
      const inside = recordOf(tool.function);
      const name = toText(tool.name) || toText(inside.name);
      const description = toText(tool.description) || toText(inside.description);
      const parameters = tool.parameters ?? inside.parameters;
      // Using ?? rather than || lets a false on the tool itself win over a true inside the
      // function.
      const strict = tool.strict ?? inside.strict;
      if (!name) return [];
      return {
        type: 'function',
        name,
        ...(description && { description }),
        ...(parameters !== undefined && { parameters }),
        ...(typeof strict === 'boolean' && { strict }),
      };
    });
}

/** Accepts the forms of both APIs. */
function normalizeResponsesToolChoiceFromChat(choice: unknown): unknown {
  if (!isRecord(choice)) return choice;
  const type = toText(choice.type).toLowerCase();
  // The Messages form { type: 'any' } arrives here unconverted, because anthropicToOpenAI copies
  // tool_choice as it is.
  if (type === 'any') return 'required';
  if (['auto', 'none', 'required'].includes(type)) return type;
  const name = toText(choice.name) || toText(recordOf(choice.function).name);
  // A choice that fits none of the forms, or names no function, is passed on untouched.
  return ['function', 'tool'].includes(type) && name ? { type: 'function', name } : choice;
}

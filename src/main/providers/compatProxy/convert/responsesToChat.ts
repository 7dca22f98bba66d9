/*
 * Builds a chat completions answer from a Responses API result. The flat list of output items is
 * sorted by type into texts, reasoning and tool calls, which are gathered into the message of a
 * single choice. The order between items of different types is lost on the way. The finish reason
 * and the usage are worked out from the response by exported functions of their own.
 */
import { isRecord, recordOf } from '@shared/json';
import { normalizeToolCallExtraContent, withExtraContent } from './extraContent';
import { type Fields, normalizeFunctionArguments, toArray, toNumber, toText } from './fields';

/** Events of a stream contain the response in a field. */
export const resolveResponsesObject = (body: unknown): Fields => {
  const payload = recordOf(body);
  // A bare response has no such field and is used itself.
  return isRecord(payload.response) ? payload.response : payload;
};

/** Converts a whole answer of the Responses API into one of chat completions. */
export function convertResponsesToOpenAIResponse(body: unknown): Fields {
  const response = resolveResponsesObject(body);
  const items = toArray(response.output).filter(isRecord);
  // Texts of all message items are pooled, so two items with one text each also give a list of two
  // parts.
  const texts = items.filter(({ type }) => type === 'message').flatMap(textPartsOf);
  const reasoning = items
    .filter(({ type }) => type === 'reasoning')
    .map(extractResponsesReasoningText)
    .join('');
  const calls = items.filter(({ type }) => type === 'function_call').flatMap(toToolCall);
  const message = {
    role: 'assistant',
    content: texts.length > 1 ? texts : (texts[0]?.text ?? null),
    ...(calls.length > 0 && { tool_calls: calls }),
    ...(reasoning && { reasoning_content: reasoning }),
  };
  return {
    id: toText(response.id),
    model: toText(response.model),
    choices: [{ message, finish_reason: detectResponsesFinishReason(response) }],
    usage: usageOfResponse(response),
  };
}

const TEXT_TYPES: readonly unknown[] = ['output_text', 'text', 'input_text'];

const textPartsOf = ({ content }: Fields) =>
  toArray(content)
    .map(recordOf)
    .flatMap(({ type, text }) => (TEXT_TYPES.includes(type) && toText(text) ? [{ type: 'text', text }] : []));

function extractResponsesReasoningText({ summary, text }: Fields): string {
  const parts = toArray(summary).map(part => toText(recordOf(part).text));
  // The summary parts are joined without a separator, and the item's own text counts only if they
  // are all empty.
  return parts.join('') || toText(text);
}

function toToolCall(item: Fields): Fields[] {
  // Tool outputs refer to call_id, so it goes before the item's own id. A call without any id or
  // without a name is left out, because it couldn't be run or answered.
  const id = toText(item.call_id) || toText(item.id);
  const name = toText(item.name);
  if (!id || !name) return [];
  const call = { name, arguments: normalizeFunctionArguments(item.arguments) || '{}' };
  return [{ id, type: 'function', function: call, ...withExtraContent(normalizeToolCallExtraContent(item)) }];
}

const OUTPUT_LIMITS: readonly unknown[] = ['max_output_tokens', 'max_tokens'];

export function detectResponsesFinishReason({ output, status, incomplete_details }: Fields): string {
  // Calls are checked first, so a response that contains one reports "tool_calls" even if its
  // status is incomplete.
  if (toArray(output).some(item => recordOf(item).type === 'function_call')) return 'tool_calls';
  const isCut = status === 'incomplete' && OUTPUT_LIMITS.includes(recordOf(incomplete_details).reason);
  return isCut ? 'length' : 'stop';
}

/**
 * Accepts the field names of both APIs. A real 0 is kept, as ?? moves on only when toNumber gives
 * null, for instance for a count sent as text.
 */
export function usageOfResponse(response: Fields) {
  const usage = recordOf(response.usage);
  return {
    prompt_tokens: toNumber(usage.input_tokens) ?? toNumber(usage.prompt_tokens) ?? 0,
    completion_tokens: toNumber(usage.output_tokens) ?? toNumber(usage.completion_tokens) ?? 0,
  };
}

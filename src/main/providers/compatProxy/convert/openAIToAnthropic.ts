/*
 * Builds a message from a chat completions answer, reading its first choice only. Content comes
 * out in a fixed order of thinking, texts and tool uses. Missing fields turn into empty texts,
 * empty lists or zeros, so a body without choices still gives a complete message.
 */
import { parseJson, recordOf } from '@shared/json';
import { normalizeToolCallExtraContent, withExtraContent } from './extraContent';
import { type Fields, toArray, toText } from './fields';

/** Converts a whole answer of chat completions into a message. */
export function openAIToAnthropic(body: unknown): Fields {
  const answer = recordOf(body);
  const choice = recordOf(toArray(answer.choices)[0]);
  const message = recordOf(choice.message);
  const usage = recordOf(answer.usage);
  // Providers name this field differently; the first one with text is used.
  const thinking = toText(message.reasoning_content) || toText(message.reasoning);
  return {
    id: toText(answer.id),
    type: 'message',
    role: 'assistant',
    content: [
      ...(thinking ? [{ type: 'thinking', thinking }] : []),
      ...textsOf(message.content).map(text => ({ type: 'text', text })),
      ...toArray(message.tool_calls).map(call => toToolUse(recordOf(call))),
    ],
    model: toText(answer.model),
    stop_reason: mapStopReason(toText(choice.finish_reason)),
    stop_sequence: null,
    usage: { input_tokens: countOf(usage.prompt_tokens), output_tokens: countOf(usage.completion_tokens) },
  };
}

function textsOf(content: unknown): string[] {
  const parts = typeof content === 'string' ? [{ type: 'text', text: content }] : toArray(content).map(recordOf);
  return parts.flatMap(({ type, text }) => (type === 'text' && toText(text) ? [toText(text)] : []));
}

function toToolUse(call: Fields): Fields {
  const { name, arguments: input } = recordOf(call.function);
  // Arguments that are empty or can't be parsed give an empty input, so one bad call doesn't lose
  // the whole answer.
  return {
    type: 'tool_use',
    id: toText(call.id),
    name: toText(name),
    input: parseJson(toText(input) || '{}') ?? {},
    ...withExtraContent(normalizeToolCallExtraContent(call)),
  };
}

/**
 * Accepts counts given as text: "12" becomes 12, while undefined and "x" become 0.
 */
const countOf = (value: unknown): number => Number(value) || 0;

const STOP_REASONS: Record<string, string> = { tool_calls: 'tool_use', stop: 'end_turn', length: 'max_tokens' };

/**
 * Reasons that aren't in the table pass unchanged; null and an empty text both give null.
 */
export const mapStopReason = (finishReason: string | null): string | null =>
  finishReason ? (STOP_REASONS[finishReason] ?? finishReason) : null;

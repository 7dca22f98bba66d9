import { extractGatewayMessageThinking } from '@main/sync';
import { hasText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';

/** One thought in the runtime's history. */
export interface HistoryThinkingBlock {
  /** The same in every later history of the session. */
  key: string;
  text: string;
  /** Index of its message among the assistant messages of the turn. */
  assistantOrdinal: number;
  /** Index in the message's content, or -1 if the thought is a field of the message itself. */
  contentIndex: number;
  /** The tool call that follows the thought. */
  anchorToolCallId?: string;
}

interface Part {
  index: number;
  text: string;
}

const TOOL_CALL_TYPES: unknown[] = ['toolCall', 'tool_use', 'tool_call'];

export const buildAnchoredThinkingKey = (toolCallId: string, thinkingOrdinal = 0) =>
  `tool:${toolCallId}:thinking:${thinkingOrdinal}`;

/** Returns the thoughts after the last message of the user. */
export function extractCurrentTurnThinkingBlocks(messages: unknown[]): HistoryThinkingBlock[] {
  const start = messages.findLastIndex(message => roleOf(message) === 'user') + 1;
  const seen = new Map<string, number>();
  return messages
    .slice(start)
    .filter(message => roleOf(message) === 'assistant')
    .flatMap((message, assistantOrdinal) =>
      blocksOf(message as Record<string, unknown>).map(({ key, ...block }) => {
        const times = seen.get(key) ?? 0;
        seen.set(key, times + 1);
        return { key: times ? `${key}:${times}` : key, assistantOrdinal, ...block };
      }),
    );
}

const roleOf = (message: unknown) =>
  isRecord(message) && typeof message.role === 'string' ? message.role.trim().toLowerCase() : undefined;

function blocksOf(message: Record<string, unknown>): Omit<HistoryThinkingBlock, 'assistantOrdinal'>[] {
  const content = Array.isArray(message.content) ? message.content : [];
  const thoughts: Part[] = [];
  const calls: Part[] = [];
  for (const [index, block] of content.entries()) {
    if (!isRecord(block)) continue;
    const text = thinkingOf(block);
    if (text) thoughts.push({ index, text });
    const id = TOOL_CALL_TYPES.includes(block.type) && [block.id, block.toolCallId, block.tool_call_id].find(hasText);
    if (id) calls.push({ index, text: id.trim() });
  }
  const whole = thoughts.length === 0 && extractGatewayMessageThinking(message);
  if (whole) thoughts.push({ index: -1, text: whole });
  return thoughts.map(({ index, text }, ordinal) => {
    const anchorToolCallId = calls.find(call => call.index > index)?.text;
    const key = anchorToolCallId
      ? buildAnchoredThinkingKey(anchorToolCallId, ordinal)
      : `final:thinking:${fingerprintText(text)}`;
    return { key, text, contentIndex: index, ...(anchorToolCallId && { anchorToolCallId }) };
  });
}

function thinkingOf(block: Record<string, unknown>): string | undefined {
  if (block.type === 'thinking' && hasText(block.thinking)) return block.thinking.trim();
  return [block.reasoning_content, block.reasoning, block.reasoning_text].find(hasText)?.trim();
}

/** FNV-1a over the text's UTF-16 code units. */
function fingerprintText(text: string): string {
  let hash = 2_166_136_261;
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 16_777_619);
  return (hash >>> 0).toString(36);
}

/*
 * Turns a message into one line of types, lengths and counts; only the names of roles and block
 * types are copied as they are. The text field is looked at only if the content is neither a
 * string, an array nor a record.
 */
import { isRecord } from '@shared/json';

/** Describes the structure of a gateway message for the log, without its content. */
export function summarizeGatewayMessageShape(message: unknown): string {
  // For null this gives 'non-record:object', because that is what typeof says of it.
  if (!isRecord(message)) return `non-record:${typeof message}`;
  const { role, content, text } = message;
  return `role=${typeof role === 'string' ? role : '?'} ${describeContent(message, content, text)}`;
}

function describeContent(message: object, content: unknown, text: unknown): string {
  if (typeof content === 'string') return `contentType=string contentLen=${content.length}`;
  if (Array.isArray(content)) {
    // Both spellings count as a call. A block without a type becomes 'undefined' here and matches
    // neither.
    const toolCalls = content.filter(
      block => isRecord(block) && ['toolCall', 'tool_call'].includes(String(block.type)),
    );
    const types = content.map(describeBlock).join(', ');
    return `contentType=array blocks=${content.length} blockTypes=[${types}] toolCalls=${toolCalls.length}`;
  }
  if (isRecord(content)) return `contentType=object fields=${Object.keys(content).length}`;
  return typeof text === 'string' ? `textLen=${text.length}` : `fields=${Object.keys(message).length}`;
}

function describeBlock(block: unknown): string {
  if (!isRecord(block)) return typeof block;
  const type = typeof block.type === 'string' ? block.type : 'object';
  return typeof block.text === 'string' ? `${type} textLen=${block.text.length}` : type;
}

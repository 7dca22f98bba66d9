/*
 * Turns whatever a tool has sent into text for display, and picks out its details. The shapes are
 * tried from the most specific to the most general, and indented JSON is the last resort, so an
 * unknown shape still shows something.
 */
import { hasText } from '@shared/cowork/text';
import { isRecord } from '@shared/json';

/** Returns the output of a tool as text. Runtimes and tools send it in many shapes. */
export function extractToolText(payload: unknown): string {
  if (typeof payload === 'string') return payload;
  if (payload === undefined || payload === null) return '';
  // An empty array, or one with only blank parts, joins to '' and is then shown as JSON, such as
  // "[]".
  if (Array.isArray(payload)) return joinFilled(payload.map(extractToolText)) || toPlainText(payload);
  if (!isRecord(payload)) return toPlainText(payload);

  const { text, output, stdout, stderr, content } = payload;
  if (hasText(text)) return text;
  if (hasText(output)) return output;
  // Empty streams are dropped so that stdout alone gets no stray line break.
  const streams = [stdout, stderr].filter(stream => typeof stream === 'string' && stream !== '');
  if (streams.length > 0) return streams.join('\n');
  if (hasText(content)) return content;
  const blocks = Array.isArray(content) ? content.map(blockText).filter(hasText) : [];
  return blocks.length > 0 ? blocks.join('\n') : toPlainText(payload);
}

export function extractToolDetails(payload: unknown): Record<string, unknown> | undefined {
  return isRecord(payload) && isRecord(payload.details) ? payload.details : undefined;
}

function blockText(block: unknown): unknown {
  if (!isRecord(block)) return block;
  return hasText(block.text) ? block.text : block.content;
}

function joinFilled(texts: string[]): string {
  return texts
    .map(text => text.trim())
    .filter(Boolean)
    .join('\n');
}

function toPlainText(value: unknown): string {
  try {
    // JSON.stringify throws on cycles and BigInt, and returns undefined for a function; String
    // covers both.
    return JSON.stringify(value, null, 2) ?? String(value);
  } catch {
    return String(value);
  }
}

import type { ToolResult } from './types';

export function textResult(text: string, details?: Record<string, unknown>): ToolResult {
  return { content: [{ type: 'text', text }], ...(details && { details }) };
}

/** Returns a failed result. The text should tell the model what to do instead. */
export function failure(text: string, details?: Record<string, unknown>): ToolResult {
  return { ...textResult(text, details), isError: true };
}

/** Cuts the middle, because the important part is usually at the beginning or at the end. */
export function cutMiddle(text: string, first: number, last: number): string {
  const left = text.length - first - last;
  if (left <= 0) return text;
  return `${text.slice(0, first)}\n[… ${left} characters left out …]\n${text.slice(-last)}`;
}

/**
 * Keeps a text from ending its own quotation. The mark is changed, not removed, because the rest could form another
 * one.
 */
export const quotable = (text: string, endMark: string) =>
  text.replaceAll(endMark, `${endMark[0]} ${endMark.slice(1)}`);

import type { ToolResult } from './types';

export function textResult(text: string, details?: Record<string, unknown>): ToolResult {
  return { content: [{ type: 'text', text }], ...(details && { details }) };
}

/** A refusal or failure in words that tell the model what to do instead. */
export function failure(text: string, details?: Record<string, unknown>): ToolResult {
  return { ...textResult(text, details), isError: true };
}

/** Keeps both ends of a long text: what matters stands at the start or at the end. */
export function cutMiddle(text: string, first: number, last: number): string {
  const left = text.length - first - last;
  if (left <= 0) return text;
  return `${text.slice(0, first)}\n[… ${left} characters left out …]\n${text.slice(-last)}`;
}

import { collapseWhitespace, hasText } from '../cowork/text';
import { isRecord, parseJson } from '../json';

export const API_ERROR_SNIPPET_MAX_CHARS = 240;

/** A short text for people out of what a provider answered to a failed request. */
export function extractApiErrorSnippet(answer: string): string {
  const text = answer.trim();
  return (messageIn(parseJson(text)) ?? collapseWhitespace(text)).slice(0, API_ERROR_SNIPPET_MAX_CHARS);
}

function messageIn(answer: unknown): string | undefined {
  if (!isRecord(answer)) return undefined;
  const { error, message } = answer;
  const candidates = [error, isRecord(error) ? error.message : undefined, message];
  return candidates.find(hasText)?.trim();
}

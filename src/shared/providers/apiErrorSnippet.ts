import { collapseWhitespace, hasText } from '../cowork/text';
import { isRecord, parseJson } from '../json';

export const API_ERROR_SNIPPET_MAX_CHARS = 240;

/** Returns a short readable text from the body of a failed request. */
export function extractApiErrorSnippet(answer: string): string {
  const text = answer.trim();
  return (messageIn(parseJson(text)) ?? collapseWhitespace(text)).slice(0, API_ERROR_SNIPPET_MAX_CHARS);
}

/** An answer that only hit the limit of a small test request proves that the model works. */
export const isOutputLimitReached = (answer: string) => /model output limit was reached/i.test(answer);

function messageIn(answer: unknown): string | undefined {
  if (!isRecord(answer)) return undefined;
  const { error, message } = answer;
  const candidates = [error, isRecord(error) ? error.message : undefined, message];
  return candidates.find(hasText)?.trim();
}

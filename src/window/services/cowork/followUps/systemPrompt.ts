import { hasText } from '@shared/cowork/text';

/** Returns undefined instead of an empty text, which would replace the session's own prompt. */
export function buildCoworkContinuationSystemPrompt(skillPrompt?: string, systemPrompt?: string): string | undefined {
  return [skillPrompt, systemPrompt].filter(hasText).join('\n\n') || undefined;
}

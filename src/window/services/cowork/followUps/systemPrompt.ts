import { hasText } from '@shared/cowork/text';

/** Nothing rather than an empty text: that would count as a prompt and take the place of the session's own. */
export function buildCoworkContinuationSystemPrompt(skillPrompt?: string, systemPrompt?: string): string | undefined {
  return [skillPrompt, systemPrompt].filter(hasText).join('\n\n') || undefined;
}

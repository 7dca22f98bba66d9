import { ProviderName } from '@shared/providers';
import { type Fields, toNumber } from '../convert/fields';

/** OpenAI's reasoning models only accept the newer name. */
export function normalizeMaxTokensFieldForOpenAIProvider(request: Fields, provider: string | undefined): void {
  if (provider !== ProviderName.OpenAI || !shouldUseMaxCompletionTokensForModel(request.model)) return;
  convertMaxTokensToMaxCompletionTokens(request);
}

const shouldUseMaxCompletionTokensForModel = (model: unknown) =>
  typeof model === 'string' && /^(gpt-5|o1|o3|o4)/.test(model.toLowerCase().split('/').at(-1)!);

/** Returns whether there was a limit to rename. */
export function convertMaxTokensToMaxCompletionTokens(request: Fields): boolean {
  const limit = toNumber(request.max_tokens);
  if (limit === null) return false;
  request.max_completion_tokens = limit;
  delete request.max_tokens;
  return true;
}

/** Reads the allowed range from an error. */
export function extractMaxTokensRange(errorMessage: string): { min: number; max: number } | null {
  const found =
    /max_tokens[^[]*\[\s*(\d+)\s*,\s*(\d+)\s*\]/i.exec(errorMessage) ??
    /max_tokens.*between\s+(\d+)\s*(?:and|-)\s*(\d+)/i.exec(errorMessage);
  return found && { min: Number(found[1]), max: Number(found[2]) };
}

/** Moves the limit into the range that an error names. Returns whether this changed it. */
export function clampMaxTokensFromError(request: Fields, errorMessage: string): boolean {
  const limit = toNumber(request.max_tokens);
  const range = extractMaxTokensRange(errorMessage);
  if (limit === null || !range) return false;
  const low = Math.max(1, range.min);
  const clampedTo = Math.min(Math.max(Math.floor(limit), low), Math.max(low, range.max));
  if (clampedTo === limit) return false;
  request.max_tokens = clampedTo;
  return true;
}

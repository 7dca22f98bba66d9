/*
 * Turns a provider's base address into that of its chat completions endpoint, and tells which
 * provider uses the Responses API.
 */
import { ProviderName } from '@shared/providers';
import { buildOpenAIChatCompletionsURL, geminiOpenAIBase } from '@shared/providers/modelUrls';

const withoutTrailingSlashes = (url: string) => url.trim().replace(/\/+$/, '');

export function buildOpenAICompatibleChatCompletionsUrl(baseUrl: string, key: string): string {
  const base = withoutTrailingSlashes(baseUrl);
  // An address that already names the endpoint is returned as it is, so the path isn't added
  // twice.
  if (!base || base.endsWith('/chat/completions')) return base || '/v1/chat/completions';
  if (key === ProviderName.Gemini) return `${geminiOpenAIBase(base)}/chat/completions`;
  if (key === ProviderName.Copilot) return `${base}/chat/completions`;
  return buildOpenAIChatCompletionsURL(base);
}

export const shouldUseOpenAIResponsesForProvider = (key: string) => key === ProviderName.OpenAI;

import { parseUrl } from '../url';

/** Builds the request addresses from the base URL in the settings. */

export const GEMINI_HOST = 'generativelanguage.googleapis.com';
const GEMINI_API_BASE = `https://${GEMINI_HOST}/v1beta`;
const COPILOT_DOMAIN = 'githubcopilot.com';

const baseOf = (url: string) => url.trim().replace(/\/+$/, '');

export function buildOpenAIChatCompletionsURL(baseURL: string): string {
  const base = baseOf(baseURL);
  if (base.endsWith('/chat/completions')) return base;
  if (base.includes(GEMINI_HOST)) return `${geminiOpenAIBase(base)}/chat/completions`;
  // The program's own proxy has the Copilot API at /v1/copilot.
  if (base.includes(COPILOT_DOMAIN) || /\/v\d+(\/copilot)?$/.test(base)) return `${base}/chat/completions`;
  return `${base}/v1/chat/completions`;
}

export function buildOpenAIResponsesURL(baseURL: string): string {
  const base = baseOf(baseURL);
  if (base.endsWith('/responses')) return base;
  return base.endsWith('/v1') ? `${base}/responses` : `${base}/v1/responses`;
}

/** Relays only support chat completions, whatever provider they stand for. */
export function shouldUseOpenAIResponsesApi(baseURL: string): boolean {
  return parseUrl(baseURL.trim())?.hostname === 'api.openai.com';
}

export function geminiOpenAIBase(base: string): string {
  if (/\/v1(beta)?\/openai$/.test(base)) return base;
  if (base.endsWith('/v1beta')) return `${base}/openai`;
  if (base.endsWith('/v1')) return `${base}beta/openai`;
  return `${base}/v1beta/openai`;
}

export function buildAnthropicMessagesUrl(baseURL: string): string {
  const base = baseOf(baseURL);
  if (base.endsWith('/v1/messages')) return base;
  return base.endsWith('/v1') ? `${base}/messages` : `${base}/v1/messages`;
}

/** Completes the address of Gemini's own API. Other hosts are relays and stay unchanged. */
export function normalizeGeminiBaseUrl(baseURL: string): string {
  const base = baseOf(baseURL);
  if (!base) return GEMINI_API_BASE;
  if (!base.includes(GEMINI_HOST)) return base;
  if (/\/v1(beta)?\/openai$/.test(base)) return base.slice(0, -'/openai'.length);
  if (base.endsWith('/v1beta')) return base;
  return base.endsWith('/v1') ? `${base}beta` : GEMINI_API_BASE;
}

export function buildGeminiGenerateContentUrl(baseURL: string, modelId: string): string {
  return `${normalizeGeminiBaseUrl(baseURL)}/models/${encodeURIComponent(modelId.trim())}:generateContent`;
}

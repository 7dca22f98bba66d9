import { isIP } from 'node:net';
import { OpenClawApi } from '@shared/providers';
import { buildOpenAIChatCompletionsURL } from '@shared/providers/modelUrls';
import { parseUrl } from '@shared/url';

/** The address without the operation that users often paste with it. */
export function stripChatCompletionsSuffix(baseURL: string): string {
  return baseURL
    .trim()
    .replace(/\/+$/, '')
    .replace(/\/chat\/completions$/, '')
    .replace(/\/+$/, '');
}

/** A stripped address without a version is looked up below "/v1". Where that leads elsewhere, the address stays whole. */
export function keepUnversionedOperation(baseURL: string, stripped: string): string {
  const entered = baseURL.trim().replace(/\/+$/, '');
  const isWhole = entered === `${stripped}/chat/completions`;
  return isWhole && buildOpenAIChatCompletionsURL(stripped) !== entered ? entered : stripped;
}

/** The address with another path, without query and fragment. */
export function normalizeBaseUrlPath(baseURL: string, path: string): string {
  const trimmed = baseURL.trim();
  const url = parseUrl(trimmed);
  if (!url) return trimmed.replace(/\/+$/, '');
  url.pathname = path;
  url.search = '';
  url.hash = '';
  return url.toString().replace(/\/$/, '');
}

/** Relays speak chat completions, whatever provider they stand in for. */
export function shouldUseOpenAIResponsesApi(baseURL: string): boolean {
  return parseUrl(baseURL.trim())?.hostname === 'api.openai.com';
}

export function isDashScopeUrl(baseURL: string): boolean {
  const url = parseUrl(baseURL.trim());
  if (!url) return false;
  if (/(^|\.)dashscope[a-z0-9-]*\.aliyuncs\.com$/.test(url.hostname)) return true;
  return /(^|\.)aliyuncs\.com$/.test(url.hostname) && url.pathname.startsWith('/compatible-mode');
}

/** The same host's OpenAI format: its Anthropic one adds web tools that cannot be switched off. */
export function rewriteDashScopeAnthropicToOpenAI(baseURL: string): string {
  const isCodingHost = parseUrl(baseURL.trim())?.hostname === 'coding.dashscope.aliyuncs.com';
  return normalizeBaseUrlPath(baseURL, isCodingHost ? '/v1' : '/compatible-mode/v1');
}

export function mapApiTypeToOpenClawApi(apiType: string | undefined, baseURL: string): OpenClawApi {
  if (apiType === 'anthropic' && isDashScopeUrl(baseURL)) return OpenClawApi.OpenAICompletions;
  if (apiType !== 'openai') return OpenClawApi.AnthropicMessages;
  return shouldUseOpenAIResponsesApi(baseURL) ? OpenClawApi.OpenAIResponses : OpenClawApi.OpenAICompletions;
}

const LOCAL_NAME = /(^|\.)(localhost|local)$/;
const LOCAL_ADDRESS =
  /^(127\.|10\.|192\.168\.|169\.254\.|172\.(1[6-9]|2\d|3[01])\.|0\.0\.0\.0$|\[(::1?\]|f[cd]|fe[89ab]))/;

/** Names may begin like an address: "10.example.com" lies elsewhere. */
const isLocal = (host: string) =>
  isIP(host.replace(/^\[|\]$/g, '')) ? LOCAL_ADDRESS.test(host) : LOCAL_NAME.test(host);

/**
 * Whether requests follow the proxy of the environment. Decided by the host alone: the written file then stays the
 * same when the system's proxy is switched on or off.
 */
export function shouldUseEnvProxyForProviderBaseUrl(baseURL: string): boolean {
  const url = parseUrl(baseURL.trim());
  return url !== undefined && !isLocal(url.hostname);
}

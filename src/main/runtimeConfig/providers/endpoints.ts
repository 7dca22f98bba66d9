import { isIP } from 'node:net';
import { OpenClawApi } from '@shared/providers';
import { buildOpenAIChatCompletionsURL, shouldUseOpenAIResponsesApi } from '@shared/providers/modelUrls';
import { parseUrl } from '@shared/url';

/** Removes the operation, which users often paste with the address. */
export function stripChatCompletionsSuffix(baseURL: string): string {
  return baseURL
    .trim()
    .replace(/\/+$/, '')
    .replace(/\/chat\/completions$/, '')
    .replace(/\/+$/, '');
}

/**
 * Without a version, "/v1" would be added to the shortened address. If that changes the target, the address stays as it
 * is.
 */
export function keepUnversionedOperation(baseURL: string, stripped: string): string {
  const entered = baseURL.trim().replace(/\/+$/, '');
  const isWhole = entered === `${stripped}/chat/completions`;
  return isWhole && buildOpenAIChatCompletionsURL(stripped) !== entered ? entered : stripped;
}

/** Replaces the path and removes query and fragment. */
export function normalizeBaseUrlPath(baseURL: string, path: string): string {
  const trimmed = baseURL.trim();
  const url = parseUrl(trimmed);
  if (!url) return trimmed.replace(/\/+$/, '');
  url.pathname = path;
  url.search = '';
  url.hash = '';
  return url.toString().replace(/\/$/, '');
}

export function isDashScopeUrl(baseURL: string): boolean {
  const url = parseUrl(baseURL.trim());
  if (!url) return false;
  if (/(^|\.)dashscope[a-z0-9-]*\.aliyuncs\.com$/.test(url.hostname)) return true;
  return /(^|\.)aliyuncs\.com$/.test(url.hostname) && url.pathname.startsWith('/compatible-mode');
}

/** Uses the OpenAI format of the same host, because its Anthropic format adds web tools that can't be switched off. */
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

/** Checks for complete addresses, because "10.example.com" is not local. */
const isLocal = (host: string) =>
  isIP(host.replace(/^\[|\]$/g, '')) ? LOCAL_ADDRESS.test(host) : LOCAL_NAME.test(host);

/**
 * Whether requests use the proxy from the environment. Only depends on the host, so that switching the system's proxy
 * doesn't change the file.
 */
export function shouldUseEnvProxyForProviderBaseUrl(baseURL: string): boolean {
  const url = parseUrl(baseURL.trim());
  return url !== undefined && !isLocal(url.hostname);
}

/*
 * Builds the request that tests a provider's connection and judges the answer. The caller first
 * resolves the endpoint, whose format decides between an Anthropic message and one of the two
 * OpenAI kinds, then builds the request and hands the response to the judgement. Nothing is sent
 * here. The judgement relies on the order of its checks: signs that the model answered come before
 * the error texts, and the server's own words come before general ones.
 */
import type { ApiFetchResponse, ApiRequestOptions } from '@shared/accounts/bridge';
import type { ProviderConfig } from '@shared/app/appConfig';
import { hasText } from '@shared/cowork/text';
import { hideSecret } from '@shared/hideSecret';
import { isRecord, parseJson } from '@shared/json';
import { ApiFormat, ProviderName, resolveCodingPlanBaseUrl } from '@shared/providers';
import { extractApiErrorSnippet, isOutputLimitReached } from '@shared/providers/apiErrorSnippet';
import { COPILOT_API_HEADERS } from '@shared/providers/copilotHeaders';
import { buildAnthropicMessagesUrl, buildOpenAIResponsesURL } from '@shared/providers/modelUrls';
import { t } from '@window/services/i18n';
import { getEffectiveApiFormat } from '@window/services/providers/apiFormat';
import { hasProviderAuthConfigured, providerRequiresApiKey } from '@window/services/providers/auth';
import { resolveBaseUrl } from '@window/services/providers/baseUrl';
import {
  buildOpenAIConnectionTestRequestBody,
  CONNECTIVITY_TEST_TOKEN_BUDGET,
} from '@window/services/providers/connectionTest';
import {
  buildOpenAICompatibleChatCompletionsUrl,
  shouldUseOpenAIResponsesForProvider,
} from '@window/services/providers/requestUrls';
import { getCurrentModelId } from './providerTable';

/**
 * The two belong together, since a coding plan can change both the address and the format.
 */
export interface TestEndpoint {
  baseUrl: string;
  format: ApiFormat;
}

/** Whether what a test needs is there. Local servers take requests without a key. */
export const lacksKey = (key: string, provider: ProviderConfig) =>
  providerRequiresApiKey(key) && !hasProviderAuthConfigured(key, provider);

/** A key with such characters cannot be sent in a header. Usually something else was copied along. */
export const isKeyDamaged = ({ apiKey }: ProviderConfig) => /[^ -ÿ]/.test(apiKey.trim());

/**
 * The order matters: the address is resolved for a format, and the coding plan then gets both and
 * may replace them. Building a request from the provider's own fields would miss that.
 */
export function resolveTestEndpoint(key: string, provider: ProviderConfig): TestEndpoint {
  const format = getEffectiveApiFormat(key, provider.apiFormat);
  const baseUrl = resolveBaseUrl(key, provider.baseUrl, format);
  const endpoint = resolveCodingPlanBaseUrl(key, provider.codingPlanEnabled === true, format, baseUrl);
  return { baseUrl: endpoint.baseUrl, format: endpoint.effectiveFormat };
}

/** One small real request to the provider's first model. */
export function buildTestRequest(
  key: string,
  { apiKey, credentialRef }: ProviderConfig,
  firstModelId: string,
  { baseUrl, format }: TestEndpoint,
): ApiRequestOptions {
  const id = getCurrentModelId(key, firstModelId);
  const json = { 'Content-Type': 'application/json' };
  // Spaces copied along with a key are not part of it.
  const secret = apiKey.trim();
  if (format === ApiFormat.Anthropic) {
    const messages = [{ role: 'user', content: 'Hi' }];
    return {
      url: buildAnthropicMessagesUrl(baseUrl),
      method: 'POST',
      headers: { 'x-api-key': secret, 'anthropic-version': '2023-06-01', ...json },
      body: JSON.stringify({ model: id, max_tokens: CONNECTIVITY_TEST_TOKEN_BUDGET, messages }),
      credentialRef,
    };
  }
  // One flag chooses both the address and the shape of the body, so that they fit each other.
  const usesResponses = shouldUseOpenAIResponsesForProvider(key);
  return {
    url: usesResponses ? buildOpenAIResponsesURL(baseUrl) : buildOpenAICompatibleChatCompletionsUrl(baseUrl, key),
    method: 'POST',
    headers: {
      ...json,
      ...(secret && { Authorization: `Bearer ${secret}` }),
      ...(key === ProviderName.Copilot && COPILOT_API_HEADERS),
    },
    body: JSON.stringify(buildOpenAIConnectionTestRequestBody(key, { id }, usesResponses)),
    credentialRef,
  };
}

/** Returns nothing when the model answered, otherwise an error text, preferably the server's own. */
export function findTestFailure({ ok, status, data, error }: ApiFetchResponse, apiKey = ''): string | undefined {
  // JSON may arrive as text if the server labels it so. Other text yields no words here and is
  // handled as text further down.
  const parsed = typeof data === 'string' ? parseJson(data) : data;
  const answer = Array.isArray(parsed) ? parsed[0] : parsed; // Gemini puts its errors into a list
  // Hidden before anything is returned, as servers may repeat the key in their error.
  const words = hideSecret(wordsOf(answer) ?? '', apiKey.trim());
  // The test allows few tokens, so a model can run into that limit. It has then answered, even if
  // the status is 400.
  if (words && isOutputLimitReached(words)) return undefined;
  // { output: [], error: null } passes, while { error: 'quota' } with status 200 goes on and fails
  // with "quota".
  if (ok && isRecord(answer) && !answer.error) return undefined;
  // A server may stream although it wasn't asked to. These are the starts of lines in an event
  // stream, and the colon begins a comment there.
  if (ok && typeof data === 'string' && /^(data|event|id|:)/.test(data.trimStart())) return undefined;
  // Servers word this case poorly at times, so the plain explanation comes first and their words
  // follow on the next line.
  if (status === 401) return [t('connectionKeyRefused'), words].filter(Boolean).join('\n');
  if (words) return words;

  // Status 0 means that no response came, so only the error of the request itself can say why.
  if (status === 0) return [t('connectionNotReached'), error].filter(Boolean).join('\n');
  const text = typeof data === 'string' ? data : data ? JSON.stringify(data) : '';
  const isPage = /<(!doctype|html|body|head)/i.test(text);
  // A body of unknown shape, such as { detail: 'Not Found' }, is still more useful than a general
  // message. A web page is not, so it falls through to the status.
  if (!ok && !isPage && text.trim()) return extractApiErrorSnippet(hideSecret(text, apiKey.trim()));
  // A gateway in front of the provider returns these codes when the provider is down.
  if (status >= 500) return t('coworkErrorServerError');
  // What is left answered, but not like an API: a web page with status 200 or 404, for instance,
  // which points to a wrong address.
  return status === 429 ? t('coworkErrorRateLimit') : t('connectionNotAnApi');
}

function wordsOf(answer: unknown): string | undefined {
  if (!isRecord(answer)) return undefined;
  const { error, message } = answer;
  // An error can be a text or a record with a message, and either goes before a message beside it:
  // { error: { message: 'bad key' }, message: 'no' } gives "bad key".
  return [isRecord(error) ? error.message : error, message].find(hasText);
}

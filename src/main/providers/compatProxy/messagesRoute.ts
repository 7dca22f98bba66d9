import { Readable } from 'node:stream';
import type { ReadableStream } from 'node:stream/web';
import { sanitizeUrlForLog } from '@main/ground/logSanitizer';
import { errorText } from '@shared/errorText';
import { hideSecret } from '@shared/hideSecret';
import { isRecord, parseJson } from '@shared/json';
import { ProviderName } from '@shared/providers';
import { COPILOT_API_HEADERS } from '@shared/providers/copilotHeaders';
import {
  buildOpenAIChatCompletionsURL,
  buildOpenAIResponsesURL,
  GEMINI_HOST,
  shouldUseOpenAIResponsesApi,
} from '@shared/providers/modelUrls';
import type { FastifyReply } from 'fastify';
import { anthropicToOpenAI } from './convert/anthropicToOpenAI';
import { convertChatCompletionsRequestToResponsesRequest } from './convert/chatToResponses';
import type { Fields } from './convert/fields';
import { openAIToAnthropic } from './convert/openAIToAnthropic';
import { convertResponsesToOpenAIResponse } from './convert/responsesToChat';
import { extractLastUserMessageText } from './lastUserMessage';
import { whileClientListens } from './passthrough';
import { createAnthropicErrorBody, sendError } from './sendError';
import { mergeSystemMessagesForProvider, remapMessageRolesForMiniMax } from './shape/messages';
import {
  clampMaxTokensFromError,
  convertMaxTokensToMaxCompletionTokens,
  normalizeMaxTokensFieldForOpenAIProvider,
} from './shape/outputLimit';
import {
  convertToolChoice,
  filterOpenAIToolsForProvider,
  isGeminiProvider,
  sanitizeToolsForGemini,
} from './shape/tools';
import { formatSSEEvent } from './stream/formatSSEEvent';
import { translateStream, type UpstreamApiType } from './stream/translateStream';
import { LOGIN_UNAVAILABLE, type ProxyState, renewKey, shouldRefreshProxyToken, type UpstreamConfig } from './upstream';
import { extractErrorMessage, extractErrorMessageFromObject } from './upstreamErrors';

/** A request on its way to the provider. */
interface Passage {
  state: ProxyState;
  upstream: UpstreamConfig;
  apiType: UpstreamApiType;
  /** In the format of chat completions. */
  chatRequest: Fields;
  signal: AbortSignal;
}

/** Answers a request of the Messages API with the model of a provider that speaks one of OpenAI's formats. */
export async function answerMessages(
  request: unknown,
  reply: FastifyReply,
  state: ProxyState,
  upstream: UpstreamConfig,
) {
  const apiType = shouldUseOpenAIResponsesApi(upstream.baseURL) ? 'responses' : 'chat_completions';
  const chatRequest = anthropicToOpenAI(request);
  if (upstream.provider === ProviderName.CrubelaiServer) addSession(chatRequest, request, state);
  chooseModel(chatRequest, upstream);
  shapeForProvider(chatRequest, state, upstream, apiType);

  const passage = { state, upstream, apiType, chatRequest, signal: whileClientListens(reply) } as const;
  const isStreamed = chatRequest.stream === true;
  const { model } = chatRequest;
  const { provider } = upstream;
  console.info(
    `[CoworkProxy] Upstream: apiType=${apiType}, model=${model}, stream=${isStreamed}, provider=${provider}`,
  );
  let answer: Response | Refusal;
  try {
    answer = await sendWithRemedies(passage);
  } catch (error) {
    return fail(reply, passage, { status: 502, message: errorText(error, 'Network error') });
  }
  if ('message' in answer) return fail(reply, passage, answer);
  state.lastProxyError = null;
  return isStreamed ? sendStream(reply, passage, answer) : sendWhole(reply, passage, answer);
}

/** The account's server assigns the costs to the session. */
function addSession(chatRequest: Fields, request: unknown, { currentCoworkSessionId }: ProxyState): void {
  const text = extractLastUserMessageText(request);
  if (currentCoworkSessionId) chatRequest.session_id = currentCoworkSessionId;
  if (text) chatRequest.user_message = text;
}

const KEEP_REQUESTED_MODEL: readonly (string | undefined)[] = [undefined, ProviderName.Anthropic, ProviderName.OpenAI];

/** Clients may ask for models that only they know. */
function chooseModel(chatRequest: Fields, { model, provider }: UpstreamConfig): void {
  const requested = chatRequest.model;
  if (requested && (requested === model || KEEP_REQUESTED_MODEL.includes(provider || undefined))) return;
  if (requested) console.info(`[CoworkProxy] Remapping model: ${requested} -> ${model} (${provider})`);
  chatRequest.model = model;
}

function shapeForProvider(
  chatRequest: Fields,
  { extras }: ProxyState,
  { provider, baseURL }: UpstreamConfig,
  apiType: UpstreamApiType,
): void {
  filterOpenAIToolsForProvider(chatRequest, provider);
  remapMessageRolesForMiniMax(chatRequest, provider);
  extras.hydrateOpenAIRequestToolCalls(chatRequest, provider, baseURL);
  sanitizeToolsForGemini(chatRequest, provider, baseURL);
  if (apiType === 'chat_completions') {
    normalizeMaxTokensFieldForOpenAIProvider(chatRequest, provider);
    convertToolChoice(chatRequest);
  }
  mergeSystemMessagesForProvider(chatRequest);
}

/** Gemini has its OpenAI format under two versions. */
export function buildUpstreamTargetUrls(baseURL: string, apiType: UpstreamApiType): string[] {
  if (apiType === 'responses') return [buildOpenAIResponsesURL(baseURL)];
  const primary = buildOpenAIChatCompletionsURL(baseURL);
  if (!primary.includes(GEMINI_HOST)) return [primary];
  const [beta, stable] = ['/v1beta/openai/', '/v1/openai/'];
  const second = primary.includes(beta) ? primary.replace(beta, stable) : primary.replace(stable, beta);
  return [...new Set([primary, second])];
}

interface Refusal {
  status: number;
  message: string;
  /** Otherwise the usual one for the status. */
  type?: string;
  retryAfter?: string | null;
}

/** Sends the request. After a refusal that can be helped, it asks again, but only once for each remedy. */
async function sendWithRemedies(passage: Passage): Promise<Response | Refusal> {
  const { state, upstream, apiType, chatRequest } = passage;
  const urls = buildUpstreamTargetUrls(upstream.baseURL, apiType);
  const tried = new Set<string>();
  const once = (remedy: string) => !tried.has(remedy) && tried.add(remedy);
  for (;;) {
    const answer = await sendUpstreamRequest(passage, urls[0]!);
    const { status } = answer;
    if (answer.ok) return answer;
    const message = extractErrorMessage(await answer.text());
    if (status === 404 && urls.length > 1) {
      urls.shift();
      continue;
    }
    if (shouldRefreshProxyToken(state, upstream, status) && once('key')) {
      const renewal = await renewKey(state, upstream, 'Messages route');
      if (renewal === 'renewed') continue;
      if (renewal === 'unavailable') return { status: 503, type: 'service_unavailable', message: LOGIN_UNAVAILABLE };
    }
    if (status === 400 && message.includes('max_completion_tokens') && once('name of the limit')) {
      if (convertMaxTokensToMaxCompletionTokens(chatRequest)) continue;
    }
    if (status === 400 && once('limit') && clampMaxTokensFromError(chatRequest, message)) continue;
    return { status, message, retryAfter: answer.headers.get('retry-after') };
  }
}

async function sendUpstreamRequest(passage: Passage, targetURL: string): Promise<Response> {
  const { state, upstream, apiType, chatRequest, signal } = passage;
  const { provider, baseURL, apiKey } = upstream;
  const payload = apiType === 'responses' ? convertChatCompletionsRequestToResponsesRequest(chatRequest) : chatRequest;
  const byGoogle = isGeminiProvider(provider, baseURL);
  const headers: Record<string, string> = {
    'Content-Type': 'application/json',
    ...(apiKey && (byGoogle ? { 'x-goog-api-key': apiKey } : { Authorization: `Bearer ${apiKey}` })),
    ...(provider === ProviderName.Copilot && COPILOT_API_HEADERS),
  };
  const stream = chatRequest.stream === true;
  console.info(`[CoworkProxy] Awaiting upstream fetch (stream=${stream}, model=${chatRequest.model})...`);
  console.info('[CoworkProxy] Sending upstream request to:', sanitizeUrlForLog(targetURL));
  const startedAt = performance.now();
  const elapsed = () => `${Math.round(performance.now() - startedAt)}ms`;
  try {
    const answer = await state.fetch(targetURL, { method: 'POST', headers, body: JSON.stringify(payload), signal });
    const { status, ok } = answer;
    console.info(
      `[CoworkProxy] Upstream response: status=${status}, ok=${ok}, fetchTime=${elapsed()}, stream=${stream}`,
    );
    return answer;
  } catch (error) {
    console.error(`[CoworkProxy] Upstream fetch error after ${elapsed()} (stream=${stream}):`, errorText(error));
    throw error;
  }
}

function sendStream(reply: FastifyReply, passage: Passage, { body }: Response) {
  const { state, apiType } = passage;
  console.info(`[CoworkProxy] Handling streaming response (type=${apiType})`);
  async function* events() {
    if (!body) {
      console.warn('[CoworkProxy] Stream: upstream returned empty body');
      yield formatSSEEvent('error', createAnthropicErrorBody('stream_error', 'Upstream returned empty stream'));
      return;
    }
    try {
      yield* translateStream(body as ReadableStream<Uint8Array>, apiType, state.extras);
      console.info('[CoworkProxy] Streaming response completed');
    } catch (error) {
      const message = rememberError(passage, errorText(error, 'Upstream error'));
      yield formatSSEEvent('error', createAnthropicErrorBody('api_error', message));
    }
  }
  return reply
    .headers({ 'Content-Type': 'text/event-stream', 'Cache-Control': 'no-cache', Connection: 'keep-alive' })
    .send(Readable.from(events()));
}

async function sendWhole(reply: FastifyReply, passage: Passage, upstreamAnswer: Response) {
  console.info('[CoworkProxy] Handling non-streaming response');
  const answer = parseJson(await upstreamAnswer.text().catch(() => ''));
  if (!isRecord(answer)) {
    return fail(reply, passage, { status: 502, message: 'Failed to parse upstream JSON response' });
  }
  const hasFailed = answer.status === 'failed' || (isRecord(answer.error) && !answer.choices);
  if (hasFailed) {
    const message = extractErrorMessageFromObject(answer) ?? 'Upstream API request failed';
    return fail(reply, passage, { status: 502, message });
  }
  const { state, apiType } = passage;
  const chatAnswer = apiType === 'responses' ? convertResponsesToOpenAIResponse(answer) : answer;
  state.extras.cacheToolCallExtraContentFromOpenAIResponse(chatAnswer);
  return reply.send(openAIToAnthropic(chatAnswer));
}

const ERROR_TYPES: Record<number, string> = {
  400: 'invalid_request_error',
  401: 'authentication_error',
  403: 'permission_error',
  404: 'not_found_error',
  413: 'request_too_large',
  429: 'rate_limit_error',
  529: 'overloaded_error',
};

function fail(reply: FastifyReply, passage: Passage, { status, message, type, retryAfter }: Refusal) {
  if (retryAfter) reply.header('retry-after', retryAfter);
  return sendError(reply, status, type ?? ERROR_TYPES[status] ?? 'api_error', rememberError(passage, message));
}

/** Returns the message as the client and the status may show it. */
function rememberError({ state, upstream }: Passage, message: string): string {
  state.lastProxyError = hideSecret(message, upstream.apiKey);
  return state.lastProxyError;
}

import { type MainBridge, sendTo } from '@main/bridge';
import type { Fetch } from '@main/ground/fetchSecurely';
import { sanitizeUrlForLog, serializeForLog } from '@main/ground/logSanitizer';
import { type ApiFetchResponse, type ApiRequestOptions, type ApiStreamResponse, api } from '@shared/accounts/bridge';
import { eventOf } from '@shared/bridge/define';
import { parseUrl } from '@shared/url';
import type { Page } from '@shell/types';

export interface ApiRequestDeps {
  bridge: Pick<MainBridge, 'answer' | 'answerFrom'>;
  fetch: Fetch;
  /** Replaces a credential reference by the key. Throws if the request is not allowed to use it. */
  injectProviderCredential(request: ApiRequestOptions): Record<string, string>;
  /** Throws if the user is not signed in to GitHub Copilot. */
  refreshCopilotToken(): Promise<string>;
}

type StreamRequest = ApiRequestOptions & { requestId: string };

const COPILOT_DOMAIN = 'githubcopilot.com';

/** Checks the host itself, so that the Copilot token is never sent anywhere else. */
export function isCopilotUrl(text: string): boolean {
  const url = parseUrl(text);
  if (url?.protocol !== 'https:') return false;
  return url.hostname === COPILOT_DOMAIN || url.hostname.endsWith(`.${COPILOT_DOMAIN}`);
}

/** Sends the window's requests to outside services, as a whole or as a stream. Failures are returned as a record. */
export function registerApiRequests(deps: ApiRequestDeps) {
  const { bridge } = deps;
  const activeStreamControllers = new Map<string, AbortController>();

  const fetchWhole = async (request: ApiRequestOptions): Promise<ApiFetchResponse> => {
    const name = `[api:fetch] ${request.method} ${sanitizeUrlForLog(request.url)}`;
    console.log(`${name}, headers: ${serializeForLog(request.headers)}`);
    let sent = request;
    try {
      sent = withCredential(deps, request);
      const response = await send(deps, sent, '[api:fetch]');
      const { ok, status, statusText, headers } = response;
      const data = await readBody(response);
      console.log(`${name} -> ${status} ${statusText} ${serializeForLog(withoutKeysInside(data, sent))}`);
      return { ok, status, statusText, headers: Object.fromEntries(headers), data: forWindow(data, sent) };
    } catch (error) {
      const message = reasonOf(error);
      console.log(`${name} -> ERROR: ${withoutKeys(message, sent)}`);
      return { ...noAnswer(forWindow(message, sent)), headers: {}, data: null };
    }
  };

  const stream = async (page: Page, request: StreamRequest): Promise<ApiStreamResponse> => {
    const { requestId } = request;
    const controller = new AbortController();
    activeStreamControllers.set(requestId, controller);
    // A later stream may have reused the id.
    const forget = () =>
      activeStreamControllers.get(requestId) === controller && activeStreamControllers.delete(requestId);
    const { answer, body } = await openStream(deps, request, controller.signal);
    if (!body) {
      forget();
      return answer;
    }
    void passOn(body, controller.signal, page, requestId).finally(forget);
    return answer;
  };

  bridge.answer(api.fetch, fetchWhole);
  bridge.answerFrom(api.stream, stream);
  bridge.answer(api.cancelStream, requestId => {
    activeStreamControllers.get(requestId)?.abort();
    return activeStreamControllers.delete(requestId);
  });
}

async function openStream(
  deps: ApiRequestDeps,
  request: ApiRequestOptions,
  signal: AbortSignal,
): Promise<{ answer: ApiStreamResponse; body?: ReadableStream<Uint8Array> }> {
  let sent = request;
  try {
    sent = withCredential(deps, request);
    const response = await send(deps, sent, '[api:stream]', signal);
    const { ok, status, statusText, body } = response;
    if (!ok) return { answer: { ok, status, statusText, error: forWindow(await response.text(), sent) } };
    if (!body) return { answer: { ok: false, status, statusText: 'No response body' } };
    return { answer: { ok, status, statusText }, body };
  } catch (error) {
    return { answer: noAnswer(forWindow(reasonOf(error), sent)) };
  }
}

/** Always ends with exactly one of "done", "abort" and "error". */
async function passOn(body: ReadableStream<Uint8Array>, signal: AbortSignal, page: Page, requestId: string) {
  // Shared by all chunks, because a chunk can end in the middle of a character.
  const decoder = new TextDecoder();
  const tellText = (text: string) => {
    if (text) sendTo(page, eventOf(api.onStreamData, requestId), text);
  };
  try {
    for await (const chunk of body) tellText(decoder.decode(chunk, { stream: true }));
    tellText(decoder.decode());
    sendTo(page, eventOf(api.onStreamDone, requestId));
  } catch (error) {
    if (signal.aborted) sendTo(page, eventOf(api.onStreamAbort, requestId));
    else sendTo(page, eventOf(api.onStreamError, requestId), reasonOf(error, 'Stream error'));
  }
}

const withCredential = (deps: ApiRequestDeps, request: ApiRequestOptions): ApiRequestOptions => ({
  ...request,
  headers: deps.injectProviderCredential(request),
});

/** The window knows its own keys, but must not learn one that was added to its request. */
const forWindow = <Value>(value: Value, sent: ApiRequestOptions): Value =>
  sent.credentialRef ? (withoutKeysInside(value, sent) as Value) : value;

/** If GitHub Copilot refuses a request, repeats it once with a new token. */
async function send(
  deps: ApiRequestDeps,
  request: ApiRequestOptions,
  tag: string,
  signal?: AbortSignal,
): Promise<Response> {
  const { url, method, headers, body } = request;
  const first = await deps.fetch(url, { method, headers, body, signal });
  if ((first.status !== 401 && first.status !== 403) || !isCopilotUrl(url)) return first;

  console.log(`${tag} Copilot auth error, attempting token refresh and retry`);
  const token = await deps.refreshCopilotToken().catch(error => {
    console.warn('[CopilotRetry] token refresh failed, not retrying:', error);
  });
  if (!token) return first;
  console.log('[CopilotRetry] token refreshed, retrying request');
  await first.body?.cancel();
  const fresh = new Headers(headers);
  fresh.set('Authorization', `Bearer ${token}`);
  const second = await deps.fetch(url, { method, headers: fresh, body, signal });
  console.log(`${tag} retry -> ${second.status} ${second.statusText}`);
  return second;
}

function readBody(response: Response): Promise<unknown> {
  const type = response.headers.get('content-type') ?? '';
  const isJson = type.includes('application/json') && !type.includes('text/event-stream');
  return isJson ? response.json() : response.text();
}

/** Some services quote the refused key in their answer. */
function withoutKeys(text: string, { headers }: ApiRequestOptions): string {
  const keys = Object.entries(headers)
    .filter(([name]) => /authorization|key|token/i.test(name))
    .map(([, value]) => value.replace(/^Bearer /i, '').trim());
  return keys.filter(Boolean).reduce((rest, key) => rest.replaceAll(key, '[redacted]'), text);
}

/** Has to happen before the log cuts long texts: half a key would not be recognised. */
function withoutKeysInside(data: unknown, request: ApiRequestOptions): unknown {
  const texts = (_name: string, value: unknown) => (typeof value === 'string' ? withoutKeys(value, request) : value);
  return JSON.parse(JSON.stringify(data, texts));
}

const noAnswer = (message: string) => ({
  ok: false,
  status: 0,
  statusText: message || 'Network error',
  error: message || 'Unknown error',
});

/** The actual reason of a failed fetch is in its cause. */
function reasonOf(error: unknown, otherwise = ''): string {
  if (!(error instanceof Error)) return otherwise;
  const { cause } = error as { cause?: { message?: string; code?: string } };
  return (error.message === 'fetch failed' && (cause?.message || cause?.code)) || error.message || otherwise;
}

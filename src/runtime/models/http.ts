import { isRecord, parseJson } from '@shared/json';
import { extractApiErrorSnippet } from '@shared/providers/apiErrorSnippet';
import { FailoverReason } from '@shared/runtime';
import { Agent, type Dispatcher, EnvHttpProxyAgent, request } from 'undici';
import { proxyFault } from '../proxy';
import { connectionFailure, errorInAnswer, ModelFailure, refusal, wordsOf } from './failure';

interface ModelHttpOptions {
  envProxy: boolean;
  /** The call is cancelled after this long without data. */
  idleSeconds: number;
  /** Changes the body right before it is sent. */
  edit?: (body: Record<string, any>) => Record<string, any>;
}

const dispatchers = new Map<string, Dispatcher>();

function dispatcherFor({ envProxy, idleSeconds }: ModelHttpOptions): Dispatcher {
  const key = `${envProxy} ${idleSeconds}`;
  const known = dispatchers.get(key);
  if (known) return known;
  const fault = envProxy && proxyFault();
  if (fault) throw new ModelFailure(fault, FailoverReason.BadRequest);
  const limits = { headersTimeout: idleSeconds * 1_000, bodyTimeout: idleSeconds * 1_000 };
  const made = envProxy ? new EnvHttpProxyAgent(limits) : new Agent(limits);
  dispatchers.set(key, made);
  return made;
}

/** A `fetch` for the provider packages that throws only `ModelFailure`. */
export function modelFetch(options: ModelHttpOptions): typeof fetch {
  return (async (url: string, { method, headers, body: text, signal }: FetchInit) => {
    const body = withoutHalves(options.edit ? JSON.stringify(options.edit(JSON.parse(text))) : text);
    // An unusable proxy throws when the dispatcher is created, so this has to happen inside.
    const send = async () => request(url, { method, headers, body, signal, dispatcher: dispatcherFor(options) });
    const answer = await send().catch(error => {
      throw signal?.aborted || error instanceof ModelFailure ? error : connectionFailure(error, options.idleSeconds);
    });
    const { statusCode: status } = answer;
    if (status < 200 || status > 299) {
      const raw = await answer.body.text().catch(() => '');
      throw refusal(status, raw, retryAfter(headerOf(answer, 'retry-after')));
    }
    if (/json|html/.test(headerOf(answer, 'content-type'))) throw notAStream(await answer.body.text());
    return { ok: true, status, headers: NO_HEADERS, body: streamOf(answer.body) };
  }) as unknown as typeof fetch;
}

/** Sends a form to a provider's own service, through the user's proxy, and returns its answer. Throws only `ModelFailure`. */
export async function postForm(url: string, fields: Record<string, string>, timeoutSeconds: number): Promise<unknown> {
  const options = { envProxy: true, idleSeconds: timeoutSeconds };
  try {
    const answer = await request(url, {
      method: 'POST',
      headers: { 'content-type': 'application/x-www-form-urlencoded', accept: 'application/json' },
      body: new URLSearchParams(fields).toString(),
      signal: AbortSignal.timeout(timeoutSeconds * 1_000),
      dispatcher: dispatcherFor(options),
    });
    const text = await answer.body.text();
    if (answer.statusCode < 200 || answer.statusCode > 299) throw refusal(answer.statusCode, text);
    return parseJson(text);
  } catch (error) {
    throw error instanceof ModelFailure ? error : connectionFailure(error, timeoutSeconds);
  }
}

/**
 * Removes lone surrogates, left where a long text was cut, and NULs from binary output. Providers refuse requests with
 * either, also all later ones that repeat the message. In JSON both are always escaped.
 */
function withoutHalves(json: string): string {
  if (!json.includes('\\ud') && !json.includes('\\u0000')) return json;
  return json.replace(/\\(u[0-9a-f]{4}|.)/g, escaped => (/^\\u(d|0000)/.test(escaped) ? '\\ufffd' : escaped));
}

interface FetchInit {
  method: 'POST';
  headers: Record<string, string>;
  body: string;
  signal?: AbortSignal;
}

/** The packages require headers but don't use them. */
const NO_HEADERS = new Headers();

const headerOf = ({ headers }: Dispatcher.ResponseData, name: string) => String(headers[name] ?? '');

function streamOf(body: Dispatcher.ResponseData['body']): ReadableStream<Uint8Array> {
  return new ReadableStream({
    start(controller) {
      body.on('data', chunk => controller.enqueue(chunk));
      body.on('end', () => controller.close());
      body.on('error', error => controller.error(error));
    },
    cancel: () => void body.destroy(),
  });
}

/** For relays that send an HTML page, or an error with a success status. */
function notAStream(text: string): ModelFailure {
  const answer = parseJson(text);
  if (isRecord(answer)) return errorInAnswer(answer);
  const words = extractApiErrorSnippet(wordsOf(text));
  const message = `The provider answered with a page instead of a model's answer: ${words}`;
  return new ModelFailure(message, FailoverReason.WebPage, { raw: text });
}

const LONGEST_RETRY_AFTER_MS = 120_000;

function retryAfter(header: string | null): number | undefined {
  if (!header) return undefined;
  const ms = /^\d+(\.\d+)?$/.test(header) ? Number(header) * 1_000 : Date.parse(header) - Date.now();
  return ms >= 0 ? Math.min(ms, LONGEST_RETRY_AFTER_MS) : undefined;
}

import { isRecord, parseJson } from '@shared/json';
import { extractApiErrorSnippet } from '@shared/providers/apiErrorSnippet';
import { FailoverReason } from '@shared/runtime';
import { Agent, type Dispatcher, EnvHttpProxyAgent, fetch as send } from 'undici';
import { connectionFailure, errorInAnswer, ModelFailure, refusal } from './failure';

interface ModelHttpOptions {
  envProxy: boolean;
  /** Silence after which a call is given up. */
  idleSeconds: number;
  /** Changes the request's body just before it goes out. */
  edit?: (body: Record<string, any>) => Record<string, any>;
}

const dispatchers = new Map<string, Dispatcher>();

function dispatcherFor({ envProxy, idleSeconds }: ModelHttpOptions): Dispatcher {
  const key = `${envProxy} ${idleSeconds}`;
  const known = dispatchers.get(key);
  if (known) return known;
  const limits = { headersTimeout: idleSeconds * 1_000, bodyTimeout: idleSeconds * 1_000 };
  const made = envProxy ? new EnvHttpProxyAgent(limits) : new Agent(limits);
  dispatchers.set(key, made);
  return made;
}

/** `fetch` for the provider packages: every way to fail comes out as a `ModelFailure`. */
export function modelFetch(options: ModelHttpOptions): typeof fetch {
  const dispatcher = dispatcherFor(options);
  return (async (url: string, init: RequestInit) => {
    const body = options.edit ? JSON.stringify(options.edit(JSON.parse(init.body as string))) : init.body;
    const response = await send(url, { ...(init as object), body: body as string, dispatcher }).catch(error => {
      throw init.signal?.aborted ? error : connectionFailure(error, options.idleSeconds);
    });
    if (!response.ok) {
      const raw = await response.text().catch(() => '');
      throw refusal(response.status, raw, retryAfter(response.headers.get('retry-after')));
    }
    if (/json|html/.test(response.headers.get('content-type') ?? '')) throw notAStream(await response.text());
    return response;
  }) as unknown as typeof fetch;
}

/** Some relays answer with a page, or with an error under a good status. */
function notAStream(text: string): ModelFailure {
  const answer = parseJson(text);
  if (isRecord(answer)) return errorInAnswer(answer.error ?? answer);
  const words = extractApiErrorSnippet(text.replace(/<(script|style)[\s\S]*?<\/\1>|<[^>]*>/gi, ' '));
  return new ModelFailure(
    `The provider answered with a page instead of a model's answer: ${words}`,
    FailoverReason.BadRequest,
    {
      raw: text,
    },
  );
}

const LONGEST_RETRY_AFTER_MS = 120_000;

function retryAfter(header: string | null): number | undefined {
  if (!header) return undefined;
  const ms = /^\d+(\.\d+)?$/.test(header) ? Number(header) * 1_000 : Date.parse(header) - Date.now();
  return ms >= 0 ? Math.min(ms, LONGEST_RETRY_AFTER_MS) : undefined;
}

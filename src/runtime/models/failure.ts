/*
 * Turns whatever goes wrong in a model call into one ModelFailure with a message, a reason and
 * details. Refusals enter through refusal, errors inside an answer through errorInAnswer, and lost
 * connections through connectionFailure. The first two share reasonFor, which weighs status
 * against text, and providerMessage, which finds the readable words. The reason then decides
 * whether the call is worth repeating, and the metadata getter derives what is reported from the
 * same details.
 */
import { createHash } from 'node:crypto';
import { isRecord, parseJson, recordOf } from '@shared/json';
import { extractApiErrorSnippet } from '@shared/providers/apiErrorSnippet';
import {
  ERROR_MESSAGE_MAX_CHARS,
  FailoverReason,
  GENERIC_LLM_REQUEST_FAILED,
  OpenClawKnownRuntimeError,
  ProviderRuntimeFailureKind,
  type RuntimeErrorMetadata,
} from '@shared/runtime';
import { withoutSecrets } from '../log';
import type { Model } from './catalog';

interface FailureDetail {
  status?: number;
  /** The provider's unchanged answer. */
  raw?: string;
  retryAfterMs?: number;
  /** For what no status tells. */
  kind?: ProviderRuntimeFailureKind;
}

/**
 * Reasons that may pass without any change to the request. Billing or Auth would fail the same way
 * again, so they are left out.
 */
const RETRIED: ReadonlySet<FailoverReason> = new Set([
  FailoverReason.Network,
  FailoverReason.Server,
  FailoverReason.Overloaded,
  FailoverReason.RateLimit,
  FailoverReason.Timeout,
]);

/** A failed model call. The message can be shown to the user. */
export class ModelFailure extends Error {
  constructor(
    message: string,
    readonly reason: FailoverReason,
    readonly detail: FailureDetail = {},
  ) {
    // Secrets are masked before the cut, because a key cut in half might no longer be recognised.
    super(withoutSecrets(message).slice(0, ERROR_MESSAGE_MAX_CHARS));
  }

  /** The model that failed. */
  model?: Pick<Model, 'provider' | 'id'>;

  get retried(): boolean {
    return RETRIED.has(this.reason);
  }

  get metadata(): RuntimeErrorMetadata {
    const { status, raw, kind } = this.detail;
    // The type, the preview and the hash below are all taken from this masked copy, while
    // detail.raw stays as it came.
    const clean = raw && withoutSecrets(raw);
    return withoutEmpty({
      error: this.message,
      provider: this.model?.provider,
      model: this.model?.id,
      failoverReason: this.reason,
      providerRuntimeFailureKind: kind ?? failureKind(status),
      providerErrorType: clean && errorType(clean),
      httpCode: status === undefined ? undefined : String(status),
      providerErrorMessagePreview: clean && extractApiErrorSnippet(clean),
      rawErrorPreview: clean?.slice(0, 500),
      rawErrorHash: clean && createHash('sha256').update(clean).digest('hex').slice(0, 16),
    });
  }
}

/**
 * Drops empty strings as well as undefined, so optional fields are absent instead of blank.
 */
const withoutEmpty = (metadata: RuntimeErrorMetadata): RuntimeErrorMetadata =>
  Object.fromEntries(Object.entries(metadata).filter(([, value]) => value));

function failureKind(status?: number): string | undefined {
  if (status === 401) return ProviderRuntimeFailureKind.AuthInvalidToken;
  return status === 403 ? ProviderRuntimeFailureKind.AuthScope : undefined;
}

/**
 * Gives undefined for text that is no JSON object. If `error` is a mere string, the outer object
 * is returned, and providerMessage then falls back to a snippet of the whole answer.
 */
function errorOf(raw: string): Record<string, unknown> | undefined {
  const parsed = parseJson(raw);
  // Some endpoints wrap the error in a list.
  const answer = Array.isArray(parsed) ? parsed[0] : parsed;
  if (!isRecord(answer)) return undefined;
  return isRecord(answer.error) ? answer.error : answer;
}

function errorType(raw: string): string | undefined {
  const error = errorOf(raw);
  const type = error?.type ?? error?.status ?? error?.code;
  return typeof type === 'string' || typeof type === 'number' ? String(type) : undefined;
}

/** Returns the readable text of an HTML page, which gateways and relays often send. */
export function wordsOf(answer: string): string {
  // Looks at the beginning only, so a JSON message that quotes some HTML keeps its tags.
  const isPage = /^\s*<(!doctype|html|head|body)/i.test(answer);
  // Scripts, styles and titles go with their content. Other tags become spaces, so that words in
  // neighbouring elements don't run together.
  return isPage ? answer.replace(/<(script|style|title)[\s\S]*?<\/\1>|<[^>]*>/gi, ' ') : answer;
}

/** Returns the provider's message with its code, which is often clearer about quotas. */
function providerMessage(raw: string): string {
  const error = errorOf(raw);
  if (typeof error?.message !== 'string' || !error.message.trim()) return extractApiErrorSnippet(wordsOf(raw));
  const message = error.message.trim();
  const code = error.code === undefined || error.code === null ? '' : String(error.code);
  // Code 400 only repeats the status and is left out, while 40202 is added. A word as code gives
  // NaN, which is no status, so it is added unless the message already contains it.
  const saysMore = code && !isStatus(Number(code)) && !message.includes(code);
  return saysMore ? `${message} (${code})` : message;
}

const isStatus = (code: number) => code >= 400 && code < 600;

const withStatus = (status: number | undefined, message: string) =>
  message ? `${status ?? ''} ${message}`.trim() : GENERIC_LLM_REQUEST_FAILED;

/** The first matching pattern decides, otherwise the status. */
const BY_TEXT: [RegExp, FailoverReason][] = [
  [
    /\b4020[0-2]\b|insufficient.{0,20}(quota|balance|credit)|billing|out of credits|usage limit.{0,20}reached|余额不足|额度.*(用完|耗尽)|Arrearage/i,
    FailoverReason.Billing,
  ],
  [/overloaded/i, FailoverReason.Overloaded],
  [
    /context.{0,12}(length|window|limit)|(prompt|input|request).{0,30}too (long|large|many tokens)|maximum.{0,20}tokens.{0,40}(prompt|input|messages)|range of input length|too many (input )?tokens|token count.{0,40}exceeds/i,
    FailoverReason.ContextOverflow,
  ],
  [/content.?filter|DataInspectionFailed|content.{0,20}policy|flagged|审核/i, FailoverReason.ContentFilter],
  [/model.{0,80}(not.?found|does not exist|not exist)/i, FailoverReason.ModelNotFound],
];

/**
 * Statuses from 500 on that are not listed count as Server, and others such as 400 as BadRequest.
 * 408 is listed as Server, which makes it a retried failure.
 */
const BY_STATUS: Record<number, FailoverReason> = {
  401: FailoverReason.Auth,
  402: FailoverReason.Billing,
  403: FailoverReason.Permission,
  404: FailoverReason.ModelNotFound,
  408: FailoverReason.Server,
  413: FailoverReason.ContextOverflow,
  429: FailoverReason.RateLimit,
  451: FailoverReason.ContentFilter,
  529: FailoverReason.Overloaded,
};

/** These statuses need no look at the text. */
const PLAIN_STATUSES = new Set([401, 402, 403, 408]);

/**
 * Weighs the status against the text. How far the text is believed depends on the status: not at
 * all for plain ones, for one single reason from 500 on and at 429, and first of all otherwise.
 */
export function reasonFor(status: number | undefined, raw: string): FailoverReason {
  if (status !== undefined && PLAIN_STATUSES.has(status)) return BY_STATUS[status]!;
  const byText = BY_TEXT.find(([pattern]) => pattern.test(raw))?.[1];
  if (status !== undefined && status >= 500) {
    // Error pages of gateways can contain all sorts of words. A 502 that mentions a model not
    // found stays Server and is therefore retried.
    return byText === FailoverReason.Overloaded ? byText : (BY_STATUS[status] ?? FailoverReason.Server);
  }
  // "Too many tokens per minute" matches the overflow pattern, but with 429 it is a rate limit.
  // Only a used-up quota, which waiting a moment won't restore, overrides it.
  if (status === 429) return byText === FailoverReason.Billing ? byText : FailoverReason.RateLimit;
  return byText ?? (status === undefined ? undefined : BY_STATUS[status]) ?? FailoverReason.BadRequest;
}

/** Builds the failure from the status and the answer. */
export function refusal(status: number, raw: string, retryAfterMs?: number): ModelFailure {
  return new ModelFailure(withStatus(status, providerMessage(raw)), reasonFor(status, raw), {
    status,
    raw,
    retryAfterMs,
  });
}

/** Assigns a status to errors that only have a name. */
const STATUS_BY_NAME: [RegExp, number][] = [
  [/rate_?limit|resource_exhausted/i, 429],
  [/authentication|unauthenticated|invalid_api_key/i, 401],
  [/permission/i, 403],
  [/server_error|api_error|internal|unavailable/i, 500],
];

/** For errors that arrive with a success status or in the middle of an answer. */
export function errorInAnswer(answer: unknown): ModelFailure {
  // An answer of null or undefined becomes an empty text, which ends as the generic message.
  const error = innermostError(answer) ?? '';
  const { code, status, type } = recordOf(error);
  // The object is wrapped in `error` again, the shape that errorOf unwraps. A string is used as it
  // is.
  const raw = typeof error === 'string' ? error : JSON.stringify(isRecord(error) ? { error } : error);
  // A code that is a word gives NaN, and `status` is then not consulted for a number.
  const number = Number(code ?? status);
  const known = isStatus(number) ? number : undefined;
  let reason = reasonFor(known, raw);
  if (reason === FailoverReason.BadRequest) {
    const named = STATUS_BY_NAME.find(([pattern]) => pattern.test(`${type} ${code} ${status}`))?.[1];
    // A number in the answer outranks the name: code 400 with the status UNAVAILABLE stays a bad
    // request. The status derived from a name serves only to find the reason and does not appear
    // in the message or the details.
    reason = reasonFor(known ?? named, raw);
  }
  return new ModelFailure(withStatus(known, providerMessage(raw)), reason, { status: known, raw });
}

/** Some providers nest the error twice. */
function innermostError(answer: unknown): unknown {
  // Descends through `error` or `response.error` as long as an object or a string is inside, and
  // returns the last one found.
  if (!isRecord(answer)) return answer;
  const inside = answer.error ?? (isRecord(answer.response) ? answer.response.error : undefined);
  return isRecord(inside) || typeof inside === 'string' ? innermostError(inside) : answer;
}

export const brokenStream = () =>
  new ModelFailure(OpenClawKnownRuntimeError.UnexpectedEndOfJsonInput, FailoverReason.Network);
export const emptyStream = () =>
  new ModelFailure(OpenClawKnownRuntimeError.OnlyEmptySseDataFrames, FailoverReason.Network);

/** Builds the failure for a connection that was refused or lost. */
export function connectionFailure(error: unknown, idleSeconds: number): ModelFailure {
  const code = codeOf(error);
  // These are the codes of Node's fetch for a server that sends no headers, or no further data, in
  // time.
  if (code === 'UND_ERR_HEADERS_TIMEOUT' || code === 'UND_ERR_BODY_TIMEOUT') {
    return new ModelFailure(`LLM idle timeout: no data for ${idleSeconds} s`, FailoverReason.Timeout);
  }
  return new ModelFailure(`fetch failed: ${code ?? 'connection lost'}`, FailoverReason.Network);
}

function codeOf(error: unknown): string | undefined {
  // fetch hides the real error in `cause`. The depth limit ends the search if causes form a
  // circle.
  for (let at = error, depth = 0; isObject(at) && depth < 5; at = at.cause, depth++) {
    if (typeof at.code === 'string') return at.code;
    // Several failed attempts, for example one per address of a host, come as a list, and the
    // first stands for all.
    if (Array.isArray(at.errors)) return codeOf(at.errors[0]);
  }
  return undefined;
}

const isObject = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;

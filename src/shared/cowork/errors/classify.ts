import { OpenClawGatewayFailureKind } from '../../openclawEngine/records';
import { OpenClawTranscriptSafetyErrorCode } from '../../openclawEngine/transcriptSafety';
import { CoworkErrorI18nKey } from './keys';
import type { CoworkErrorKey } from './texts';

/** The account server's codes and wording for a used-up daily quota, monthly credits or credit quota. */
const CRUBELAI_QUOTA_EXHAUSTED_PATTERN =
  /\b4020[0-2]\b|(?:今日)?免费额度.*(用完|耗尽)|本月积分.*(用完|耗尽)|积分额度.*(用完|耗尽)|free.*quota.*(exhausted|used up|limit)|monthly.*credits?.*(exhausted|used up|limit)/i;

const API_KEY_PATTERN = '(?:api\\s*key|api[_-]?key|apikey)';

const UNAVAILABLE_NETWORK_CODE_PATTERN =
  '(?:ECONNREFUSED|ECONNRESET|ECONNABORTED|ENOTFOUND|ETIMEDOUT|ENETUNREACH|EHOSTUNREACH|EAI_AGAIN|UND_ERR_[A-Z_]+)';

/** Excludes "tokens": a message about their number has nothing to do with a sign-in. */
const TOKEN = 'token(?![a-z])';

const anyOf = (...patterns: string[]) => new RegExp(patterns.join('|'), 'i');

/**
 * The first match wins, so the order matters: failed sign-ins before denied access before invalid keys, the account's
 * quota before rate limits before billing, a model that doesn't answer before network errors.
 */
const ERROR_RULES: readonly [RegExp, CoworkErrorKey][] = [
  [
    anyOf(
      `oauth.*(invalid|expired|failed|error|scope|${TOKEN}|callback|authorization|not completed)`,
      // If the account service cannot renew a sign-in just now, the user is still signed in.
      'auth[_ ]refresh(?!_temporarily_unavailable)|refresh[_ ]timeout|callback[_ ](timeout|validation)',
      `${TOKEN}.*(expired|invalid)|invalid.*${TOKEN}|authorization method`,
    ),
    CoworkErrorI18nKey.OAuthInvalid,
  ],
  [
    /无权访问|没有权限|access denied|access.*forbidden|forbidden|permission denied|\b403\b|auth[_ ]scope/i,
    CoworkErrorI18nKey.ModelAccessDenied,
  ],
  [
    anyOf(
      'authentication[_ ](error|fails?)',
      `${API_KEY_PATTERN}.*(invalid|expired|deleted|inactive|not[_ ]valid|not\\s+valid)`,
      `invalid.*${API_KEY_PATTERN}|incorrect.*${API_KEY_PATTERN}`,
      'unauthorized|PERMISSION_DENIED|\\b401\\b',
    ),
    CoworkErrorI18nKey.AuthInvalid,
  ],
  [CRUBELAI_QUOTA_EXHAUSTED_PATTERN, CoworkErrorI18nKey.QuotaExhausted],
  // Of a ChatGPT account. It can last for days.
  [/usage limit.*reached/i, CoworkErrorI18nKey.QuotaExhausted],
  [/\b429\b|rate[_ ]limit|too many requests|overloaded|RESOURCE_EXHAUSTED/i, CoworkErrorI18nKey.RateLimit],
  [
    /insufficient.*(balance|quota|credits)|billing|quota[_ ]exceeded|Arrearage|account.*not.*in.*good.*standing|余额不足|\b402\b/i,
    CoworkErrorI18nKey.InsufficientBalance,
  ],
  [
    /chat\.send payload too large|max payload size exceeded|gateway closed \(1009\)|message too big/i,
    'coworkErrorMessageTooLarge',
  ],
  [
    /input.*too.*long|prompt.*too.*long|context.*length.*exceeded|range of input length|\b413\b|payload.*too.*large|request.*entity.*too.*large|max[_ ]tokens/i,
    'coworkErrorInputTooLong',
  ],
  [/could not process pdf/i, 'coworkErrorCouldNotProcessPdf'],
  // The models of the account leave the runtime as soon as the user is signed out.
  [/model not found: crubelai-server\//, CoworkErrorI18nKey.CrubelAILoginExpired],
  [/model.*not.*(found|exist)/i, 'coworkErrorModelNotFound'],
  [anyOf(OpenClawTranscriptSafetyErrorCode.ActiveTranscriptOversized), CoworkErrorI18nKey.TranscriptOversized],
  [
    anyOf(`gatewayFailureKind=${OpenClawGatewayFailureKind.HeapOutOfMemory}`, 'JavaScript heap out of memory'),
    CoworkErrorI18nKey.GatewayHeapOutOfMemory,
  ],
  [/gateway request timeout for sessions\.patch/i, 'coworkGatewaySessionSyncTimeout'],
  [/gateway.*disconnect|client disconnected/i, 'coworkErrorGatewayDisconnected'],
  [/service restart/i, 'coworkErrorServiceRestart'],
  [/gateway.*draining|draining.*restart/i, 'coworkErrorGatewayDraining'],
  [
    /DataInspectionFailed|content.*(review|filter)|审核未通过|未通过.*审核|inappropriate.*content|\b451\b|flagged.*input/i,
    'coworkErrorContentFiltered',
  ],
  [
    /LLM (?:idle timeout|request timed out)|no response from model|model response (?:timeout|timed out)/i,
    CoworkErrorI18nKey.ModelResponseTimeout,
  ],
  [
    anyOf(
      UNAVAILABLE_NETWORK_CODE_PATTERN,
      'fetch failed|ConnectTimeoutError|network request failed|socket (?:hang up|closed|reset)',
      'connection.*(?:refused|reset|aborted|closed|timeout|timed out)|could not connect|network.*error',
      'request.*timed out',
      // That is all the runtime learns when the account's models are out of reach.
      'token proxy upstream error',
    ),
    CoworkErrorI18nKey.NetworkError,
  ],
  [/internal.server.error|bad.gateway|service.unavailable|\b50[023]\b/i, CoworkErrorI18nKey.ServerError],
  [/unknown error|an unknown error occurred/i, 'coworkErrorUnknown'],
  [/connection to the main process was lost/i, 'coworkErrorLinkLost'],
  [/database or disk is full|ENOSPC|no space left/i, 'coworkErrorDiskFull'],
  [/disk image is malformed/i, 'coworkErrorDatabaseDamaged'],
  [/readonly database|EROFS|read-only file system/i, 'coworkErrorDiskReadOnly'],
];

/** Returns the key of the text that explains the error, or null if only the error's own text can be shown. */
export function classifyErrorKey(error: string): CoworkErrorKey | null {
  return ERROR_RULES.find(([pattern]) => pattern.test(error))?.[1] ?? null;
}

export const isCrubelAIQuotaExhaustedError = (error: string) => CRUBELAI_QUOTA_EXHAUSTED_PATTERN.test(error);

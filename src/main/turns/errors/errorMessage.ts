import { classifyErrorKey } from '@shared/cowork/errors/classify';
import { COWORK_ERROR_KEY_BY_OPENCLAW_FAILOVER_REASON, CoworkErrorI18nKey } from '@shared/cowork/errors/keys';
import {
  classifyOpenClawSafeRuntimeErrorMetadata,
  isCrubelAILoginExpiredMetadata,
} from '@shared/cowork/errors/runtimeMetadata';
import type { CoworkErrorKey } from '@shared/cowork/errors/texts';
import { GENERIC_LLM_REQUEST_FAILED, OpenClawKnownRuntimeError, type RuntimeErrorMetadata } from '@shared/runtime';
import { t } from '../texts';

const STREAM_ERROR_KEYS: ReadonlyMap<string, CoworkErrorKey> = new Map([
  [OpenClawKnownRuntimeError.UnexpectedEndOfJsonInput, 'coworkErrorModelStreamEmptySseData'],
  [OpenClawKnownRuntimeError.OnlyEmptySseDataFrames, 'coworkErrorModelStreamOnlyEmptySseData'],
]);

/**
 * Returns the text that the user sees when a run has failed. `consumeRecentQuotaError` returns whether a request was
 * refused for the account's quota just before. It resets the answer, because one refusal explains one failed run.
 */
export function resolveOpenClawRuntimeErrorMessage(
  message: string,
  metadata: RuntimeErrorMetadata | undefined,
  consumeRecentQuotaError: () => boolean,
): string {
  const streamErrorKey = STREAM_ERROR_KEYS.get(message.trim());
  if (streamErrorKey) return t(streamErrorKey);
  const loginExpired = isCrubelAILoginExpiredMetadata(metadata);
  if (isOpenClawGenericLlmRequestFailed(message)) {
    const quotaRefused = consumeRecentQuotaError();
    if (loginExpired) return t(CoworkErrorI18nKey.CrubelAILoginExpired);
    const metadataKey = classifyOpenClawSafeRuntimeErrorMetadata(metadata);
    if (metadataKey) return t(metadataKey);
    return quotaRefused ? t(CoworkErrorI18nKey.QuotaExhausted) : message;
  }
  const key = classifyProviderWords(message, metadata);
  if (!key) return message;
  const isSignIn = key === CoworkErrorI18nKey.AuthInvalid || key === CoworkErrorI18nKey.OAuthInvalid;
  if (loginExpired && isSignIn) return t(CoworkErrorI18nKey.CrubelAILoginExpired);
  if (key === CoworkErrorI18nKey.QuotaExhausted) consumeRecentQuotaError();
  return t(key);
}

/** Providers also send "429" for a used-up balance, so there the runtime's own reason goes first. */
function classifyProviderWords(message: string, metadata: RuntimeErrorMetadata = {}): CoworkErrorKey | null {
  const key = classifyErrorKey(message);
  if (key && key !== CoworkErrorI18nKey.RateLimit) return key;
  return COWORK_ERROR_KEY_BY_OPENCLAW_FAILOVER_REASON[metadata.failoverReason?.trim() ?? ''] ?? key;
}

const isOpenClawGenericLlmRequestFailed = (message: string) => message.trim() === GENERIC_LLM_REQUEST_FAILED;

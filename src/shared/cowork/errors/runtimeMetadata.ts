/*
 * Reduces an unknown error record to text fields and draws two conclusions from them: whether the
 * account's sign-in has run out, and which text explains the error. The conclusions are drawn
 * separately and can differ, so neither replaces the other. Both call `trim` on the fields, so a
 * raw record with a numeric status has to pass through the normalizing step first.
 */
import { isRecord } from '../../json';
import { ProviderName } from '../../providers/enums';
import type { RuntimeErrorMetadata } from '../../runtime/errors';
import { hasText } from '../text';
import { classifyErrorKey } from './classify';
import {
  COWORK_ERROR_KEY_BY_OPENCLAW_FAILOVER_REASON,
  COWORK_ERROR_KEY_BY_OPENCLAW_RUNTIME_FAILURE_KIND,
  CoworkErrorI18nKey,
} from './keys';
import type { CoworkErrorKey } from './texts';

/**
 * A list of what may pass: a new field of the runtime stays out until it is added here.
 * `satisfies` makes the compiler reject a name that the metadata type lacks.
 */
const SAFE_FIELDS = [
  'error',
  'errorMessage',
  'provider',
  'model',
  'failoverReason',
  'providerRuntimeFailureKind',
  'providerErrorType',
  'httpCode',
  'providerErrorMessagePreview',
  'rawErrorPreview',
  'rawErrorHash',
] as const satisfies readonly (keyof RuntimeErrorMetadata)[];

/** Returns only the fields that can be stored. */
export function normalizeOpenClawSafeRuntimeErrorMetadata(record: unknown): RuntimeErrorMetadata | undefined {
  if (!isRecord(record)) return undefined;
  // Values are kept as they came, with any white space around them, which is why the functions
  // below trim before they compare.
  const kept = SAFE_FIELDS.filter(field => hasText(record[field])).map(field => [field, record[field]]);
  return kept.length > 0 ? Object.fromEntries(kept) : undefined;
}

/** Whether the call failed because the user has to sign in again. */
export function isCrubelAILoginExpiredMetadata(metadata?: RuntimeErrorMetadata): boolean {
  if (metadata?.provider?.trim() !== ProviderName.CrubelaiServer) return false;
  const httpCode = metadata.httpCode?.trim();
  const failureKind = metadata.providerRuntimeFailureKind?.trim();
  // Has to come before the checks below: a refused model can also carry the reason `auth`, and
  // signing in again would not grant access to it.
  if (httpCode === '403' || failureKind === 'auth_scope') return false;
  return (
    httpCode === '401' ||
    metadata.failoverReason?.trim() === 'auth' ||
    failureKind === 'auth_refresh' ||
    failureKind === 'auth_invalid_token'
  );
}

export function classifyOpenClawSafeRuntimeErrorMetadata(metadata?: RuntimeErrorMetadata): CoworkErrorKey | null {
  if (!metadata) return null;
  // Comes before the lookups, since a 403 with the failover reason `auth` would otherwise be
  // explained as an invalid key.
  if (metadata.provider?.trim() === ProviderName.CrubelaiServer && metadata.httpCode?.trim() === '403') {
    return CoworkErrorI18nKey.ModelAccessDenied;
  }
  // The failure kind is the more exact of the two and is asked first: `auth_scope` with the reason
  // `auth` gives denied access, not an invalid key.
  const named =
    COWORK_ERROR_KEY_BY_OPENCLAW_RUNTIME_FAILURE_KIND[metadata.providerRuntimeFailureKind?.trim() ?? ''] ??
    COWORK_ERROR_KEY_BY_OPENCLAW_FAILOVER_REASON[metadata.failoverReason?.trim() ?? ''];
  if (named) return named;
  const texts = [metadata.rawErrorPreview, metadata.errorMessage, metadata.error, metadata.providerErrorType];
  // Goes by the order of the texts, not of the rules: the first text that matches any rule
  // decides. With the preview `odd` and the error `too many requests`, the preview yields nothing
  // and the error gives the rate limit key.
  return texts.flatMap(text => (text && classifyErrorKey(text)) || []).at(0) ?? null;
}

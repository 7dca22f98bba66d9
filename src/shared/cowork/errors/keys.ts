/*
 * Names the error texts that code refers to and translates the runtime's own failure names into
 * them. The two lookup tables overlap in meaning but are keyed by different metadata fields, so a
 * caller has to choose which one to ask first. Several names may share a text: `rate_limit` and
 * `overloaded` both lead to the one for rate limits. A name that is not listed, such as `odd`,
 * reads as undefined although the record type does not say so, so lookups need a fallback.
 */
import type { ValueOf } from '../../valueOf';
import type { CoworkErrorKey } from './texts';

/** Text keys of the errors that end a run. The texts are in `texts.ts`. */
export const CoworkErrorI18nKey = {
  AuthInvalid: 'coworkErrorAuthInvalid',
  CrubelAILoginExpired: 'coworkErrorCrubelAILoginExpired',
  OAuthInvalid: 'coworkErrorOAuthInvalid',
  ModelAccessDenied: 'coworkErrorModelAccessDenied',
  QuotaExhausted: 'coworkErrorQuotaExhausted',
  FreeQuotaExhausted: 'coworkErrorFreeQuotaExhausted',
  InsufficientBalance: 'coworkErrorInsufficientBalance',
  RateLimit: 'coworkErrorRateLimit',
  ModelResponseTimeout: 'coworkErrorModelResponseTimeout',
  NetworkError: 'coworkErrorNetworkError',
  ServerError: 'coworkErrorServerError',
  TranscriptOversized: 'coworkErrorTranscriptOversized',
  GatewayHeapOutOfMemory: 'coworkErrorGatewayHeapOutOfMemory',
} as const;
/**
 * Narrower than `CoworkErrorKey`: `coworkErrorInputTooLong`, for example, has a text but is no
 * member of this union. The lookup tables below therefore use the wider type.
 */
export type CoworkErrorI18nKey = ValueOf<typeof CoworkErrorI18nKey>;

/** By the runtime's `failoverReason`. */
export const COWORK_ERROR_KEY_BY_OPENCLAW_FAILOVER_REASON: Readonly<Record<string, CoworkErrorKey>> = {
  auth: CoworkErrorI18nKey.AuthInvalid,
  permission: CoworkErrorI18nKey.ModelAccessDenied,
  billing: CoworkErrorI18nKey.InsufficientBalance,
  rate_limit: CoworkErrorI18nKey.RateLimit,
  overloaded: CoworkErrorI18nKey.RateLimit,
  timeout: CoworkErrorI18nKey.ModelResponseTimeout,
  network: CoworkErrorI18nKey.NetworkError,
  server: CoworkErrorI18nKey.ServerError,
  context_overflow: 'coworkErrorInputTooLong',
  model_not_found: 'coworkErrorModelNotFound',
  content_filter: 'coworkErrorContentFiltered',
  web_page: 'coworkErrorWebPage',
};

/** By the runtime's `providerRuntimeFailureKind`. */
export const COWORK_ERROR_KEY_BY_OPENCLAW_RUNTIME_FAILURE_KIND: Readonly<Record<string, CoworkErrorKey>> = {
  auth_refresh: CoworkErrorI18nKey.OAuthInvalid,
  auth_invalid_token: CoworkErrorI18nKey.AuthInvalid,
  auth_scope: CoworkErrorI18nKey.ModelAccessDenied,
};

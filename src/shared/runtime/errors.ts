/** Why a model call failed, in the runtime's own words. */
export const FailoverReason = {
  Network: 'network',
  Server: 'server',
  Overloaded: 'overloaded',
  RateLimit: 'rate_limit',
  Timeout: 'timeout',
  Auth: 'auth',
  Permission: 'permission',
  Billing: 'billing',
  ContextOverflow: 'context_overflow',
  ModelNotFound: 'model_not_found',
  ContentFilter: 'content_filter',
  /** The answer was a web page: typical of relays, sign-in walls and wrong addresses. */
  WebPage: 'web_page',
  BadRequest: 'bad_request',
} as const;
export type FailoverReason = (typeof FailoverReason)[keyof typeof FailoverReason];

export const ProviderRuntimeFailureKind = {
  AuthInvalidToken: 'auth_invalid_token',
  AuthScope: 'auth_scope',
  /** Reported only by runtimes that renew sign-ins themselves. */
  AuthRefresh: 'auth_refresh',
} as const;
export type ProviderRuntimeFailureKind = (typeof ProviderRuntimeFailureKind)[keyof typeof ProviderRuntimeFailureKind];

/** Details of a failed model call, without secrets. */
export interface RuntimeErrorMetadata {
  error?: string;
  errorMessage?: string;
  provider?: string;
  /** Without the provider. */
  model?: string;
  failoverReason?: string;
  providerRuntimeFailureKind?: string;
  providerErrorType?: string;
  httpCode?: string;
  providerErrorMessagePreview?: string;
  rawErrorPreview?: string;
  rawErrorHash?: string;
}

/** The exact texts of two errors that break off a model's answer. */
export const OpenClawKnownRuntimeError = {
  UnexpectedEndOfJsonInput: 'Unexpected end of JSON input',
  OnlyEmptySseDataFrames: 'The model stream held only empty data frames',
} as const;

/** Used when the provider gave no reason. */
export const GENERIC_LLM_REQUEST_FAILED = 'LLM request failed.';

export const ERROR_MESSAGE_MAX_CHARS = 2_000;

/** Why a run can't go on, unless a model call has failed. */
export const RunObstacle = {
  NoModel: 'No model is configured. Choose one in the settings.',
  DiskFull: 'The disk is full, so the conversation cannot go on. Make room and send your message again.',
} as const;

/** `config.set` fails with it if the configuration has changed since the caller read it. */
export const STALE_BASE_HASH = 'base hash is stale: configuration changed since last load';

/** Printed before the reason when the runtime can't start with its `openclaw.json`. */
export const CONFIG_VALIDATION_FAILED = 'config validation failed:';

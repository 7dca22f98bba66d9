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
  /** A page, as relays, sign-in walls and wrong addresses answer. */
  WebPage: 'web_page',
  BadRequest: 'bad_request',
} as const;
export type FailoverReason = (typeof FailoverReason)[keyof typeof FailoverReason];

export const ProviderRuntimeFailureKind = {
  AuthInvalidToken: 'auth_invalid_token',
  AuthScope: 'auth_scope',
  /** Raised by runtimes that renew sign-ins themselves. */
  AuthRefresh: 'auth_refresh',
} as const;
export type ProviderRuntimeFailureKind = (typeof ProviderRuntimeFailureKind)[keyof typeof ProviderRuntimeFailureKind];

/** What may be said about a failed model call: redacted, and every value a text. */
export interface RuntimeErrorMetadata {
  error?: string;
  errorMessage?: string;
  provider?: string;
  /** The bare model id: the provider stands beside it. */
  model?: string;
  failoverReason?: string;
  providerRuntimeFailureKind?: string;
  providerErrorType?: string;
  httpCode?: string;
  providerErrorMessagePreview?: string;
  rawErrorPreview?: string;
  rawErrorHash?: string;
}

/** Two exact texts for a model stream that broke off. */
export const OpenClawKnownRuntimeError = {
  UnexpectedEndOfJsonInput: 'Unexpected end of JSON input',
  OnlyEmptySseDataFrames: 'The model stream held only empty data frames',
} as const;

/** What a failed model call reads when the provider said nothing. */
export const GENERIC_LLM_REQUEST_FAILED = 'LLM request failed.';

export const ERROR_MESSAGE_MAX_CHARS = 2_000;

/** `config.set` found another configuration live than the caller had read. */
export const STALE_BASE_HASH = 'base hash is stale: configuration changed since last load';

/** Begins the line that a broken `openclaw.json` ends the start with. */
export const CONFIG_VALIDATION_FAILED = 'config validation failed:';

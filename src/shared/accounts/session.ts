import type { ValueOf } from '../valueOf';

export const AuthSessionStatus = {
  Authenticated: 'authenticated',
  /** The refresh token was refused: the user must sign in again. */
  Expired: 'expired',
  /** There are tokens, but the service cannot be reached. */
  TemporarilyUnavailable: 'temporarily_unavailable',
  Unauthenticated: 'unauthenticated',
} as const;
export type AuthSessionStatus = ValueOf<typeof AuthSessionStatus>;

export const AuthSubscriptionStatus = { Active: 'active', Free: 'free' } as const;
export type AuthSubscriptionStatus = ValueOf<typeof AuthSubscriptionStatus>;

export const AuthSessionChangeReason = { RefreshRejected: 'refresh_rejected', UserLogout: 'user_logout' } as const;
export type AuthSessionChangeReason = ValueOf<typeof AuthSessionChangeReason>;

export const AuthRefreshOutcome = {
  /** There is no refresh token, or the user signed out in the meantime. */
  NoTokens: 'no_tokens',
  Success: 'success',
  TerminalFailure: 'terminal_failure',
  /** A later attempt may succeed. */
  TransientFailure: 'transient_failure',
} as const;
export type AuthRefreshOutcome = ValueOf<typeof AuthRefreshOutcome>;

export const AuthRefreshFailureKind = {
  Http: 'http_error',
  /** The service reported success but sent no usable token. */
  InvalidResponse: 'invalid_response',
  Network: 'network',
  Rejected: 'rejected',
  Timeout: 'timeout',
} as const;
export type AuthRefreshFailureKind = ValueOf<typeof AuthRefreshFailureKind>;

/** Who asked for a refresh. */
export const AuthRefreshReason = {
  CompatProxy: 'compat-proxy',
  Manual: 'manual',
  OpenClawProxy: 'openclaw-proxy',
  /** An authenticated request was answered with status 401. */
  Passive: 'passive',
  /** The token expires soon. */
  Proactive: 'proactive',
} as const;
export type AuthRefreshReason = ValueOf<typeof AuthRefreshReason>;

export const AuthLifecycleEventType = {
  Restore: 'auth_restore',
  TerminalExpired: 'auth_terminal_expired',
  TokenRefresh: 'token_refresh',
} as const;
export type AuthLifecycleEventType = ValueOf<typeof AuthLifecycleEventType>;

/** How a restore or renewal of the session went, for usage analytics. */
export interface AuthLifecycleEvent {
  eventType: AuthLifecycleEventType;
  outcome: AuthRefreshOutcome | AuthSessionStatus;
  reason?: AuthRefreshReason | AuthSessionChangeReason;
  durationMs?: number;
  failureKind?: AuthRefreshFailureKind;
  httpStatus?: number;
  errorCode?: number;
  joinedRequests?: number;
}

/** Addresses without a slash at their end. */
export interface AccountService {
  api: string;
  /** The pages that the user opens in a browser. */
  portal: string;
}

/** The account service's record of a user. */
export type AuthUser = Record<string, unknown>;

export interface AuthQuota {
  planName: string;
  subscriptionStatus: string;
  creditsLimit: number;
  creditsUsed: number;
  creditsRemaining: number;
  hasPaidCredits: boolean;
}

export type AuthUserResult =
  | { success: true; status: 'authenticated'; user: AuthUser; quota: AuthQuota | null }
  | {
      success: false;
      status: AuthSessionStatus;
      hasCredentials: boolean;
      /** The last known user, while the service cannot be reached. */
      cachedUser?: AuthUser | null;
    };

import type { AuthRefreshReason, AuthSessionChangeReason } from '@shared/accounts/session';
import type { AuthRefreshResult } from './session/authSessionManager';

/** The user has to do something about their account: to sign in again (401) or to subscribe (403). */
export class AccountRefusedError extends Error {
  constructor(
    message: string,
    readonly status: 401 | 403,
  ) {
    super(message);
  }
}

export interface CopilotAccess {
  copilotToken: string;
  baseUrl: string;
}

/** Provides the short-lived token of the user's Copilot account. */
export interface CopilotTokens {
  getCurrentCopilotToken(): CopilotAccess | null;
  /** Throws an `AccountRefusedError` if the user is not signed in to GitHub or has no subscription. */
  refreshCopilotTokenNow(): Promise<CopilotAccess>;
}

/** What other domains need of the user's sign-ins. */
export interface AccountAccess {
  /** Waits for a token refresh that is in progress. */
  waitForPendingTokenRefresh(): Promise<void>;
  /** Returns the token of the account service, or null if the user is not signed in. */
  getAccessToken(): string | null;
  /** Renews the access token. Requests at the same time share one renewal. */
  refreshAccessToken(reason: AuthRefreshReason): Promise<AuthRefreshResult>;
  /** Returns null if there is no account service. */
  getServerBaseUrl(): string | null;
  resolveCredentialRef(reference: string): string | null;
  hasOpenAICodexSignIn(): boolean;
  hasXaiOAuthCredential(): boolean;
  /** Returns the port at which the runtime finds the account's models. */
  getOpenClawTokenProxyPort(): number | null;
  copilot: CopilotTokens;
}

/** What the sign-ins need of later domains. */
export interface AccountNeighbours extends Pick<AccountAccess, 'getOpenClawTokenProxyPort'> {
  /** Never throws; the result contains errors. */
  syncOpenClawConfig(options: { reason: string }): Promise<unknown>;
}

export interface Accounts extends AccountAccess {
  /** Sends a request to the account service with the user's token. Fails with an `AuthSessionRequestError` only. */
  fetchWithAuth(url: string, init?: RequestInit): Promise<Response>;
  /** Adds where this copy of the program comes from. */
  appendKeyfromQuery(url: string): string;
  /** Changes with every sign-in and sign-out, so that answers of an earlier session can be dropped. */
  getSessionNumber(): number;
  onSignedOut(listener: (reason: AuthSessionChangeReason) => void): void;
  /** Finishes a sign-in whose code comes by a link. */
  handleDeepLink(link: string): void;
}

export type RunGateResult = { allowed: true } | { allowed: false; error: string };

export interface RunGate {
  /** Decides whether a turn can use this model. Never throws; the error is for the user. */
  ensureServerModelReadyForRun(modelRef: string): Promise<RunGateResult>;
}

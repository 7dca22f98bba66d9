import type { Fetch } from '@main/ground/fetchSecurely';
import {
  type AuthLifecycleEvent,
  AuthLifecycleEventType,
  AuthRefreshFailureKind,
  AuthRefreshOutcome,
  AuthRefreshReason,
  AuthSessionStatus,
} from '@shared/accounts/session';
import { hasText } from '@shared/cowork/text';
import { parseJson, recordOf } from '@shared/json';

export interface AuthTokens {
  accessToken: string;
  /** Also tells sessions apart: a new sign-in brings another one. */
  refreshToken: string;
}

/** What one attempt to renew the access token came to. */
interface Attempt {
  outcome: AuthRefreshOutcome;
  accessToken?: string;
  failureKind?: AuthRefreshFailureKind;
  httpStatus?: number;
  /** The service's own code for the result. */
  errorCode?: number;
}

export interface AuthRefreshResult extends Attempt {
  reason: AuthRefreshReason;
  durationMs: number;
  /** How many callers waited for a refresh that was already in progress. */
  joinedRequests: number;
}

export interface AuthSessionManagerOptions {
  getTokens(): AuthTokens | null;
  saveTokens(tokens: AuthTokens): void;
  getRefreshUrl(): string;
  buildRefreshRequestBody(refreshToken: string): string;
  fetch: Fetch;
  log?: Pick<Console, 'info' | 'warn'>;
  now?(): number;
  timeoutMs?: number;
  onRefreshSuccess?(result: AuthRefreshResult): void;
  onTerminalFailure?(result: AuthRefreshResult): void;
  onLifecycleEvent?(event: AuthLifecycleEvent): void;
}

export const DEFAULT_REFRESH_TIMEOUT_MS = 15_000;

/** With these codes the account service refuses a refresh token. */
const TERMINAL_REFRESH_ERROR_CODES = new Set([40100, 40101]);

/** The only error of authenticated requests. `status` says whether the user has to sign in again. */
export class AuthSessionRequestError extends Error {
  override readonly name = 'AuthSessionRequestError';

  constructor(
    message: string,
    readonly status: AuthSessionStatus,
    readonly failureKind?: AuthRefreshFailureKind,
    readonly originalError?: unknown,
  ) {
    super(message);
  }
}

export function resolveAuthSessionStatusFromError(error: unknown): AuthSessionStatus {
  return error instanceof AuthSessionRequestError ? error.status : AuthSessionStatus.TemporarilyUnavailable;
}

/** Sends requests with the user's access token, and renews it when the account service refuses it. */
export class AuthSessionManager {
  private pendingRefresh?: { joinedRequests: number; result: Promise<AuthRefreshResult> };

  constructor(private readonly options: AuthSessionManagerOptions) {}

  /** Never fails. Whoever asks during a refresh gets the result of that one. */
  refresh(reason: AuthRefreshReason): Promise<AuthRefreshResult> {
    if (this.pendingRefresh) {
      this.pendingRefresh.joinedRequests += 1;
      return this.pendingRefresh.result;
    }
    // The attempt begins after it has been recorded, so that nobody can start a second one.
    const result = Promise.resolve().then(() => this.runRefresh(reason));
    this.pendingRefresh = { joinedRequests: 0, result };
    return result;
  }

  async waitForPendingRefresh(): Promise<void> {
    await this.pendingRefresh?.result;
  }

  /**
   * Works like `fetch`, and fails only with an `AuthSessionRequestError`. The request may be sent up to three times, so
   * its body must not be a stream.
   */
  async fetchWithAuth(url: string, init: RequestInit = {}): Promise<Response> {
    const refused = this.options.getTokens()?.accessToken;
    if (refused === undefined) {
      throw new AuthSessionRequestError('No auth tokens are available', AuthSessionStatus.Unauthenticated);
    }
    const first = await this.send(url, init, refused);
    if (first.status !== 401) return first;
    discard(first);

    // Another request may have renewed the token in the meantime.
    const newer = this.options.getTokens()?.accessToken;
    if (newer && newer !== refused) {
      const second = await this.send(url, init, newer);
      if (second.status !== 401) return second;
      discard(second);
    }
    return this.send(url, init, tokenOf(await this.refresh(AuthRefreshReason.Passive)));
  }

  private async send(url: string, init: RequestInit, accessToken: string): Promise<Response> {
    const headers = new Headers(init.headers);
    headers.set('Authorization', `Bearer ${accessToken}`);
    try {
      return await this.options.fetch(url, { ...init, headers });
    } catch (error) {
      throw new AuthSessionRequestError(
        'Authenticated request failed',
        AuthSessionStatus.TemporarilyUnavailable,
        AuthRefreshFailureKind.Network,
        error,
      );
    }
  }

  private async runRefresh(reason: AuthRefreshReason): Promise<AuthRefreshResult> {
    const { now = Date.now, onRefreshSuccess, onTerminalFailure, onLifecycleEvent } = this.options;
    const startedAt = now();
    const attempt = await this.tryRefresh(reason);
    const result: AuthRefreshResult = {
      ...attempt,
      reason,
      durationMs: Math.max(0, now() - startedAt),
      joinedRequests: this.pendingRefresh?.joinedRequests ?? 0,
    };
    // Without a status, the token is that of a newer session and nothing was renewed.
    if (result.outcome === AuthRefreshOutcome.Success && result.httpStatus) this.tell(onRefreshSuccess, result);
    if (result.outcome === AuthRefreshOutcome.TerminalFailure) this.tell(onTerminalFailure, result);
    const { accessToken: _secret, ...facts } = result;
    this.tell(onLifecycleEvent, { eventType: AuthLifecycleEventType.TokenRefresh, ...facts });
    this.pendingRefresh = undefined;
    return result;
  }

  private async tryRefresh(reason: AuthRefreshReason): Promise<Attempt> {
    const { getTokens, saveTokens, getRefreshUrl, buildRefreshRequestBody, log } = this.options;
    const signal = AbortSignal.timeout(this.options.timeoutMs ?? DEFAULT_REFRESH_TIMEOUT_MS);
    try {
      const refreshToken = getTokens()?.refreshToken;
      if (!refreshToken) return { outcome: AuthRefreshOutcome.NoTokens };
      log?.info(`[Auth] requesting token refresh (reason: ${reason})`);
      const response = await this.options.fetch(getRefreshUrl(), {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: buildRefreshRequestBody(refreshToken),
        signal,
      });
      const text = await response.text().catch(() => {
        signal.throwIfAborted();
        return '';
      });

      const current = getTokens();
      if (!current) {
        log?.info(`[Auth] ignored token refresh response after credentials were cleared (reason: ${reason})`);
        return { outcome: AuthRefreshOutcome.NoTokens };
      }
      if (current.refreshToken !== refreshToken) {
        log?.info(`[Auth] ignored token refresh response for a superseded session (reason: ${reason})`);
        return { outcome: AuthRefreshOutcome.Success, accessToken: current.accessToken };
      }
      const { attempt, newRefreshToken } = readRefreshAnswer(response, parseJson(text));
      if (attempt.accessToken) {
        saveTokens({ accessToken: attempt.accessToken, refreshToken: newRefreshToken ?? refreshToken });
        log?.info(`[Auth] token refresh succeeded (reason: ${reason})`);
      } else {
        const facts = `reason: ${reason}, status: ${attempt.httpStatus}, code: ${attempt.errorCode ?? 'unknown'}`;
        log?.warn(`[Auth] token refresh rejected (${facts})`);
      }
      return attempt;
    } catch (error) {
      const isTimeout = signal.aborted || (error instanceof Error && error.name === 'AbortError');
      const failureKind = isTimeout ? AuthRefreshFailureKind.Timeout : AuthRefreshFailureKind.Network;
      log?.warn(`[Auth] token refresh failed (reason: ${reason}, kind: ${failureKind})`, error);
      return { outcome: AuthRefreshOutcome.TransientFailure, failureKind };
    }
  }

  /** A listener that fails must not change the result. */
  private tell<Fact>(listener: ((fact: Fact) => void) | undefined, fact: Fact) {
    try {
      listener?.(fact);
    } catch (error) {
      this.options.log?.warn('[Auth] lifecycle callback failed', error);
    }
  }
}

function readRefreshAnswer({ ok, status }: Response, body: unknown): { attempt: Attempt; newRefreshToken?: string } {
  const { code, data } = recordOf(body);
  const errorCode = Number.isFinite(code) ? (code as number) : undefined;
  const { accessToken, refreshToken } = recordOf(data);
  const facts = { httpStatus: status, errorCode };
  if (ok && errorCode === 0 && hasText(accessToken)) {
    return {
      attempt: { outcome: AuthRefreshOutcome.Success, accessToken, ...facts },
      newRefreshToken: hasText(refreshToken) ? refreshToken : undefined,
    };
  }
  if (status === 401 || TERMINAL_REFRESH_ERROR_CODES.has(errorCode ?? 0)) {
    const failureKind = AuthRefreshFailureKind.Rejected;
    return { attempt: { outcome: AuthRefreshOutcome.TerminalFailure, failureKind, ...facts } };
  }
  const failureKind = ok ? AuthRefreshFailureKind.InvalidResponse : AuthRefreshFailureKind.Http;
  return { attempt: { outcome: AuthRefreshOutcome.TransientFailure, failureKind, ...facts } };
}

/** Returns the renewed token, or says what its absence means for the session. */
function tokenOf({ outcome, accessToken, failureKind }: AuthRefreshResult): string {
  if (outcome === AuthRefreshOutcome.Success && accessToken) return accessToken;
  if (outcome === AuthRefreshOutcome.TerminalFailure) {
    throw new AuthSessionRequestError('Refresh token was rejected', AuthSessionStatus.Expired, failureKind);
  }
  if (outcome === AuthRefreshOutcome.NoTokens) {
    throw new AuthSessionRequestError('Auth tokens were cleared before refresh', AuthSessionStatus.Unauthenticated);
  }
  throw new AuthSessionRequestError(
    'Token refresh is temporarily unavailable',
    AuthSessionStatus.TemporarilyUnavailable,
    failureKind,
  );
}

/** Frees the connection of a response that nobody reads. */
function discard(response: Response) {
  response.body?.cancel().catch(() => {});
}

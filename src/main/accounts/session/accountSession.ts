/*
 * Signs the user in and out and reads the user's data from the account service. Tokens and user
 * live in the store; requests made for the user go through the session manager, which reads and
 * replaces the tokens there and calls back when a refresh is refused. Public data is fetched
 * without a token. Two counters guard against late answers: one marks the current session, the
 * other the latest attempt to sign in. Code that waits for the service must compare its counter
 * again before it writes to the store.
 */
import { EventEmitter } from 'node:events';
import type { MainBridge } from '@main/bridge';
import type { Fetch } from '@main/ground/fetchSecurely';
import { auth } from '@shared/accounts/bridge';
import {
  AuthLifecycleEventType,
  type AuthQuota,
  AuthSessionChangeReason,
  AuthSessionStatus,
  AuthSubscriptionStatus,
  type AuthUser,
  type AuthUserResult,
} from '@shared/accounts/session';
import { isRecord, recordOf } from '@shared/json';
import { t } from '../texts';
import { AuthSessionManager, resolveAuthSessionStatusFromError } from './authSessionManager';
import type { AuthStore } from './authStore';
import { getAccountService } from './endpoints';
import type { Keyfrom } from './keyfrom';
import { normalizeAuthQuota } from './quota';

const REQUEST_TIMEOUT_MS = 15_000;
const LOGOUT_TIMEOUT_MS = 5000;
const JSON_HEADERS = { 'Content-Type': 'application/json' };

export interface AccountSessionDeps {
  auth: AuthStore;
  keyfrom: Keyfrom;
  fetch: Fetch;
  publish: MainBridge['publish'];
}

interface Events {
  /** The user is signed out, and the account's models are gone. */
  cleared: [AuthSessionChangeReason];
}

/** The user's sign-in to the account service, and what the service knows of them. */
export class AccountSession extends EventEmitter<Events> {
  readonly manager: AuthSessionManager;
  /**
   * The fallback for the next quota, replaced by the status of each quota that is normalized.
   * Clearing the session sets it back to Free, so that it doesn't outlive the session.
   */
  private cachedSubscriptionStatus: string = AuthSubscriptionStatus.Free;
  /** Changes with every sign-in and sign-out, so that answers of an earlier session can be dropped. */
  number = 0;
  /** Counts the sign-ins that were begun or given up. Only the latest may succeed. */
  private signIns = 0;

  constructor(private readonly deps: AccountSessionDeps) {
    super();
    const { auth: store, fetch, publish } = deps;
    this.manager = new AuthSessionManager({
      getTokens: () => store.getAuthTokens(),
      saveTokens: tokens => store.replaceAuthTokens(tokens),
      getRefreshUrl: () => addressOf('/api/auth/refresh'),
      buildRefreshRequestBody: refreshToken => JSON.stringify({ refreshToken }),
      fetch,
      log: console,
      // Runs when the service refuses the refresh token. It clears the session just as a sign-out
      // does, but with another reason, which makes the status expired.
      onTerminalFailure: () => this.clearLocalAuthSession(AuthSessionChangeReason.RefreshRejected),
      onLifecycleEvent: event => publish(auth.onLifecycleEvent, event),
    });
  }

  /** Signs the user in with the code that the browser brought. */
  async exchange(code: string): Promise<{ user: AuthUser; quota: AuthQuota }> {
    // Counted before the first wait. If a second exchange starts meanwhile, the first holds 1
    // while the field says 2, and it fails at the comparison below.
    this.signIns += 1;
    const signIn = this.signIns;
    const url = addressOf('/api/auth/exchange');
    console.log(`[Auth] requesting auth exchange at ${url}`);
    const request = this.deps.fetch(url, {
      method: 'POST',
      headers: JSON_HEADERS,
      body: JSON.stringify(this.deps.keyfrom.withKeyfromBody({ authCode: code })),
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    });
    // Handles only a request that got no response, such as one that ran out of time. A response
    // with an error status goes to the check below.
    const response = await request.catch(cause => {
      throw new Error(t('accountServiceUnreachable'), { cause });
    });
    if (!response.ok) throw new Error(`Exchange failed: ${response.status}`);
    const { accessToken, refreshToken, user, quota } = await readData(response, 'Exchange failed');
    // Checked before anything is stored, so an incomplete answer leaves the present session as it
    // was.
    if (typeof accessToken !== 'string' || typeof refreshToken !== 'string' || !isRecord(user)) {
      throw new Error('Exchange failed');
    }
    // Must stay after the last await. From here to the saved user nothing waits, so no logout or
    // other sign-in can come between the check and the writes.
    if (signIn !== this.signIns) throw new Error('This sign-in has been replaced by a later one.');
    // Makes a getUser that began under the earlier session drop its answer.
    this.number += 1;
    this.deps.auth.saveAuthTokens(accessToken, refreshToken);
    this.deps.auth.saveAuthUser(user);
    return { user, quota: this.normalizeQuota(quota) };
  }

  /** Restores the session from the stored tokens. They are kept while the service cannot be reached. */
  async getUser(): Promise<AuthUserResult> {
    const { auth: store } = this.deps;
    // Taken before the first request and compared after each answer.
    const number = this.number;
    if (!store.getAuthTokens()) {
      return { success: false, status: AuthSessionStatus.Unauthenticated, hasCredentials: false };
    }
    try {
      const user = await readData(await this.request('/api/user/profile'), 'The profile is unavailable.');
      // The session changed during the request, so this user may be the wrong one. The new run
      // works with the present tokens; after a sign-out it finds none and returns unauthenticated.
      if (number !== this.number) return this.getUser();
      store.saveAuthUser(user);
      const response = await this.request('/api/user/quota');
      // A refused or unreadable quota becomes null and the user stays signed in. If the request
      // itself rejects, the outer catch decides.
      const quota = await readData(response, 'The quota is unavailable.').catch(() => null);
      if (number !== this.number) return this.getUser();
      return { success: true, status: 'authenticated', user, quota: quota && this.normalizeQuota(quota) };
    } catch (error) {
      const status = resolveAuthSessionStatusFromError(error);
      const isTemporary = status === AuthSessionStatus.TemporarilyUnavailable;
      if (isTemporary) console.warn('[Auth] getUser temporarily unavailable:', error);
      return {
        success: false,
        status,
        hasCredentials: status !== AuthSessionStatus.Unauthenticated && store.getAuthTokens() !== null,
        cachedUser: isTemporary ? store.getAuthUser() : null,
      };
    }
  }

  /**
   * Unlike getUser, this passes a failure on to the caller.
   */
  async getQuota(): Promise<AuthQuota> {
    return this.normalizeQuota(await readData(await this.request('/api/user/quota'), 'The quota is unavailable.'));
  }

  async getProfileSummary(): Promise<unknown> {
    return readData(await this.request('/api/user/profile-summary'), 'The profile is unavailable.');
  }

  async claimCreditsFinalReward(campaign: string): Promise<unknown> {
    const campaignCode = campaign.trim();
    if (!campaignCode) throw new Error('Missing campaign code');
    // The keyfrom goes into the query here, so the body holds the campaign code alone.
    const address = this.deps.keyfrom.appendKeyfromQuery(addressOf('/api/credits-reset-campaign/free-credits/claim'));
    const response = await this.manager.fetchWithAuth(address, {
      method: 'POST',
      headers: JSON_HEADERS,
      body: JSON.stringify({ campaignCode }),
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    });
    return readData(response, `Claim failed (${response.status})`);
  }

  /** The banners for everybody, signed in or not. */
  async getActiveClientBanners(): Promise<unknown[]> {
    const data = await this.readPublic('/api/client-banners/active', 'The banners are unavailable.');
    // Data that isn't a list counts as no banners, but a refusal by the service still throws.
    return Array.isArray(data) ? data : [];
  }

  /** The prices of the account's models, for everybody. */
  async getPricingCatalog(): Promise<unknown[]> {
    const data = await this.readPublic('/api/models/pricing-catalog', 'Failed to load pricing catalog.');
    const textModels = isRecord(data) && Array.isArray(data.textModels) ? data.textModels : [];
    console.log(`[Auth:getPricingCatalog] loaded ${textModels.length} public text models.`);
    return textModels;
  }

  /** Signs the user out at once. The service is told if it can be reached. */
  logout() {
    // Gives up an exchange that is still under way. Without this its answer would sign the user in
    // again after the logout.
    this.signIns += 1;
    // Read before the session is cleared, because the report needs the access token and the store
    // is empty afterwards.
    const tokens = this.deps.auth.getAuthTokens();
    const body = JSON.stringify(this.deps.keyfrom.withKeyfromBody({}));
    this.clearLocalAuthSession(AuthSessionChangeReason.UserLogout);
    // Nobody waits for the report. It catches its own errors, so it can't cause an unhandled
    // rejection.
    if (tokens) void this.reportLogout(tokens.accessToken, body);
  }

  /**
   * The common end of a logout and of a refused refresh. It leaves signIns alone, so a new sign-in
   * that is under way can still succeed when the old tokens expire.
   */
  clearLocalAuthSession(reason: AuthSessionChangeReason) {
    const { auth: store, publish } = this.deps;
    this.number += 1;
    store.clearAuthTokens();
    store.clearAuthUser();
    this.cachedSubscriptionStatus = AuthSubscriptionStatus.Free;
    // Comes after the store is emptied, and listeners run before emit returns. They see the
    // signed-out state, and they have run by the time the windows are told.
    this.emit('cleared', reason);
    console.log('[Auth] cleared login state and scheduled server model config refresh');
    // Also after a sign-out: the user may have other windows, and pages in a browser.
    const hasExpired = reason === AuthSessionChangeReason.RefreshRejected;
    const status = hasExpired ? AuthSessionStatus.Expired : AuthSessionStatus.Unauthenticated;
    publish(auth.onSessionChanged, { status, reason });
    // A logout sends one event. Only an expired session sends the lifecycle event as well.
    if (!hasExpired) return;
    publish(auth.onLifecycleEvent, { eventType: AuthLifecycleEventType.TerminalExpired, outcome: status, reason });
  }

  private async reportLogout(accessToken: string, body: string) {
    try {
      const url = addressOf('/api/auth/logout');
      console.log(`[Auth] requesting logout at ${url}`);
      // Uses plain fetch with the token it was given, because the manager would look for tokens in
      // the store, where there are none now. The status of the response isn't examined.
      await this.deps.fetch(url, {
        method: 'POST',
        headers: { ...JSON_HEADERS, Authorization: `Bearer ${accessToken}` },
        body,
        signal: AbortSignal.timeout(LOGOUT_TIMEOUT_MS),
      });
    } catch (error) {
      console.warn('[Auth] the account service was not told of the logout:', error);
    }
  }

  private request(path: string): Promise<Response> {
    return this.manager.fetchWithAuth(addressOf(path), { signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS) });
  }

  /**
   * Returns data of any shape, since the banners are a list and the prices an object. The callers
   * check what they need.
   */
  private async readPublic(path: string, otherwise: string): Promise<unknown> {
    const response = await this.deps.fetch(addressOf(path), {
      headers: { Accept: 'application/json' },
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    });
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    const { code, message, data } = await readAnswer(response);
    if (code !== 0) throw new Error(textOf(message) || otherwise);
    return data;
  }

  private normalizeQuota(raw: unknown): AuthQuota {
    const quota = normalizeAuthQuota(recordOf(raw), {
      freePlanName: t('authPlanFree'),
      standardPlanName: t('authPlanStandard'),
      fallbackSubscriptionStatus: this.cachedSubscriptionStatus,
    });
    // Written after the call above has used the old value as its fallback.
    this.cachedSubscriptionStatus = quota.subscriptionStatus;
    return quota;
  }
}

/**
 * Looks the service up at each call and throws if there is none. The logout report calls this
 * inside its try, so there it ends in a warning.
 */
function addressOf(path: string): string {
  const service = getAccountService();
  if (!service) throw new Error('There is no account service.');
  return `${service.api}${path}`;
}

/** Returns the data of an answer. If the service refuses, throws its reason. */
async function readData(response: Response, otherwise: string): Promise<Record<string, unknown>> {
  const { code, message, data } = await readAnswer(response);
  // All three conditions must hold. A 200 response with code 7 and the message 'The code is used
  // up.' throws that message; without a message the caller's text is thrown.
  if (response.ok && code === 0 && isRecord(data)) return data;
  throw new Error(textOf(message) || otherwise);
}

/** Everything that isn't an answer of the service, such as a web page, is empty. */
async function readAnswer(response: Response): Promise<Record<string, unknown>> {
  // A body that isn't JSON yields no code. As undefined is not 0, readData and readPublic treat it
  // as a refusal and use their own text.
  return recordOf(await response.json().catch(() => undefined));
}

/**
 * A message that isn't a string becomes empty, so that the || of the callers moves on to their
 * fallback.
 */
const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

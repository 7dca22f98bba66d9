import { type AuthLifecycleEvent, AuthLifecycleEventType, AuthSessionStatus } from '@shared/accounts/session';
import { errorText } from '@shared/errorText';
import { isRecord } from '@shared/json';
import { withTimeLimit } from '@shared/withTimeLimit';
import { authSlice } from '@window/state/authSlice';
import { modelSlice } from '@window/state/modelSlice';
import { store } from '@window/state/store';
import { reportAnalytics } from '../analytics';
import { isInBrowser } from '../capabilities';
import { t } from '../i18n';
import { type LogLevel, log } from '../log';
import { settleDefaultModel } from '../models/defaultModel';
import { showErrorToast } from '../windowEvents';
import { getPortalLoginUrl } from './portal';
import { readProfileSummary } from './profileSummary';
import { mapAvailableServerModelsToModels, mapPricingCatalogTextModelsToServerModels } from './serverModels';

const REFRESH_ON_FOCUS_MS = 30_000;
/** How soon a service that could not be reached is asked again. */
const RETRY_MS = 10_000;
/** A double click opens one page: after the sign-in on one, another would show an error. */
const DOUBLE_CLICK_MS = 500;
/** Meanwhile the user waits for their browser. */
const LOGIN_URL_PATIENCE_MS = 3_000;

const { Authenticated, Expired, TemporarilyUnavailable, Unauthenticated } = AuthSessionStatus;
const { setServerModels, clearServerModels } = modelSlice.actions;
const actions = authSlice.actions;
const { dispatch } = store;

/**
 * The user's account as the window sees it. The main process holds the tokens; this keeps the account's state and its
 * models in the store. Without an account service it does nothing.
 */
class AuthService {
  private releases: (() => void)[] = [];
  private retry?: ReturnType<typeof setTimeout>;
  private lastRefreshTime = 0;
  private loginAttemptSequence = 0;
  private opening?: Promise<boolean>;
  private latestCode = '';
  /** Changes with every sign-in and sign-out, so that answers about an earlier session can be dropped. */
  private session = 0;

  /** Restores the account. Resolves once it is known whether somebody is signed in. */
  async init(): Promise<void> {
    this.destroy();
    const { account } = await window.desktopBridge.appInfo.getServices();
    dispatch(actions.setAccountService(account));
    if (!account) return;

    dispatch(actions.setAuthLoading(true));
    const { auth, window: frame } = window.desktopBridge;
    // They listen before the waiting code is asked for, so that none is lost in between.
    this.releases.push(
      auth.onCallback(({ code }) => void this.handleCallback(code)),
      auth.onSessionChanged(({ status, reason }) => {
        if (status === Expired) this.handleExpiry(reason);
        if (status === Unauthenticated) this.applyLoggedOutState(false);
      }),
      auth.onLifecycleEvent(reportAuthLifecycleEvent),
    );
    const code = await auth.getPendingCallback().catch(() => null);
    if (!code || !(await this.handleCallback(code))) await this.refreshAuthState({ reportLifecycle: true });
    this.releases.push(
      auth.onQuotaChanged(() => this.refresh()),
      frame.onStateChanged(({ isFocused }) => isFocused && this.refreshOnFocus()),
    );
    if (isInBrowser()) this.followBrowser();
  }

  /** The desktop window completes a login. A browser's page learns of it when the user comes back to the page. */
  private followBrowser(): void {
    const look = () => (store.getState().auth.isLoggedIn ? this.refreshOnFocus() : void this.refreshAuthState());
    addEventListener('focus', look);
    this.releases.push(() => removeEventListener('focus', look));
  }

  destroy(): void {
    clearTimeout(this.retry);
    this.opening = undefined;
    for (const release of this.releases) release();
    this.releases = [];
  }

  /**
   * Opens the login page in the user's browser, and returns whether that worked. The outcome of the login comes later, as
   * a code.
   */
  login(): Promise<boolean> {
    this.opening ??= this.openLogin().finally(() => {
      setTimeout(() => {
        this.opening = undefined;
      }, DOUBLE_CLICK_MS);
    });
    return this.opening;
  }

  private async openLogin(): Promise<boolean> {
    this.loginAttemptSequence += 1;
    const attempt = `login attempt ${this.loginAttemptSequence}`;
    note('info', `${attempt} started`);
    try {
      const answer = await window.desktopBridge.auth.login(await this.fetchLoginUrl());
      if (answer.success) {
        note('info', `${attempt} handed off to the system browser`);
        return true;
      }
      note('warn', `${attempt} could not open the system browser`);
      showErrorToast(t('authLoginNotOpened', { reason: answer.error }));
    } catch (error) {
      note('warn', `${attempt} failed before browser handoff`, error);
      showErrorToast(t('authLoginNotOpened', { reason: errorText(error) }));
    }
    return false;
  }

  /** Signs in with the code that the browser brought. Returns whether that worked. */
  async handleCallback(code: string): Promise<boolean> {
    note('info', 'received login callback; starting token exchange');
    this.latestCode = code;
    const answer = await window.desktopBridge.auth.exchange(code).catch(error => {
      note('warn', 'login callback exchange failed', error);
      return { success: false as const, error: errorText(error) };
    });
    if (!answer.success) {
      note('warn', 'login callback exchange was rejected');
      // The user need not hear of a sign-in that they have already replaced by another.
      if (code === this.latestCode) showErrorToast(t('authLoginRefused', { reason: answer.error }));
      return false;
    }
    note('info', 'login callback exchange succeeded');
    const { user, quota } = answer;
    this.forgetAccount();
    dispatch(actions.setLoggedIn({ user, quota }));
    await this.loadServerModels();
    void this.fetchProfileSummary();
    void this.refreshQuota();
    return true;
  }

  /** Asks the main process who is signed in, and follows its answer. */
  async refreshAuthState({ reportLifecycle = false } = {}): Promise<void> {
    const { session } = this;
    const { isLoggedIn } = store.getState().auth;
    const answer = await window.desktopBridge.auth
      .getUser()
      // Without the main process's answer nobody knows whether there are tokens: they don't count as gone.
      .catch(() => ({ success: false as const, status: TemporarilyUnavailable, hasCredentials: isLoggedIn }));
    const status = answer.success ? Authenticated : answer.status;
    if (reportLifecycle) reportAuthLifecycleEvent({ eventType: AuthLifecycleEventType.Restore, outcome: status });
    if (session !== this.session) return;
    if (answer.success) {
      const { user, quota } = answer;
      dispatch(actions.setLoggedIn({ user, quota }));
      await this.loadServerModels();
      void this.fetchProfileSummary();
    } else if (status === TemporarilyUnavailable) {
      dispatch(actions.setAuthTemporarilyUnavailable(answer));
      this.refreshSoon();
    } else {
      this.applyLoggedOutState(status === Expired);
    }
  }

  /** Returns whether the user is signed out. If not, they know why. */
  async logout(): Promise<boolean> {
    const answer = await window.desktopBridge.auth
      .logout()
      .catch(error => ({ success: false as const, error: errorText(error) }));
    if (answer.success) this.applyLoggedOutState(false);
    else showErrorToast(t('authLogoutFailed', { reason: answer.error }));
    return answer.success;
  }

  async refreshQuota(): Promise<void> {
    const answer = await this.ask(window.desktopBridge.auth.getQuota());
    if (answer) dispatch(actions.updateQuota(answer.quota));
  }

  async fetchProfileSummary(): Promise<void> {
    const answer = await this.ask(window.desktopBridge.auth.getProfileSummary());
    if (answer) dispatch(actions.setProfileSummary(readProfileSummary(answer.data)));
  }

  /** Claims free credits. Returns what the service says of them, and throws its reason if it refuses. */
  async claimCreditsFinalReward(campaignCode: string): Promise<Record<string, unknown>> {
    const answer = await window.desktopBridge.auth.claimCreditsFinalReward(campaignCode);
    if (!answer.success || !isRecord(answer.data)) throw new Error((!answer.success && answer.error) || 'Claim failed');
    await Promise.all([this.refreshQuota(), this.fetchProfileSummary()]);
    return answer.data;
  }

  /** If the service does not answer, keeps the last known models and asks again soon. */
  async loadServerModels(): Promise<void> {
    const { session } = this;
    const answer = await this.ask(window.desktopBridge.auth.getModels());
    if (!answer) {
      console.debug('[Auth] server model load returned no models');
      if (session === this.session) this.refreshSoon();
      return;
    }
    const models = mapAvailableServerModelsToModels(answer.models);
    dispatch(setServerModels(models));
    console.debug(`[Auth] loaded ${models.length} server model(s) into renderer state`);
    await settleDefaultModel();
  }

  /** The current address of the login page, which the service can change. */
  private async fetchLoginUrl(): Promise<string> {
    const { service } = store.getState().auth;
    const headers = { Accept: 'application/json' };
    try {
      const url = `${service?.api}/api/desktop/login-url`;
      const request = window.desktopBridge.api.fetch({ url, method: 'GET', headers });
      const { ok, data } = await withTimeLimit(request, LOGIN_URL_PATIENCE_MS, 'The service takes too long.');
      const value = ok && isRecord(data) && isRecord(data.data) && data.data.value;
      if (typeof value === 'string' && value.trim()) {
        note('debug', 'resolved login URL from quarnel');
        return value.trim();
      }
    } catch (error) {
      note('warn', 'failed to resolve login URL from quarnel', error);
    }
    note('info', 'using fallback portal login URL');
    return getPortalLoginUrl();
  }

  private handleExpiry(reason: string): void {
    note('warn', `login session expired (${reason})`);
    this.applyLoggedOutState(true);
    showErrorToast(t('coworkErrorCrubelAILoginExpired'));
  }

  private applyLoggedOutState(hasExpired: boolean): void {
    const { isLoggedIn, isLoading, sessionStatus } = store.getState().auth;
    const target = hasExpired ? Expired : Unauthenticated;
    const isKnown = !isLoggedIn && !isLoading && sessionStatus === target;
    if (isKnown) return;
    this.forgetAccount();
    if (hasExpired) dispatch(actions.setAuthExpired());
    void settleDefaultModel();
    void this.loadPublicPricingCatalogModels();
  }

  /** Nothing of the earlier account may show up in the next. */
  private forgetAccount(): void {
    this.session += 1;
    clearTimeout(this.retry);
    dispatch(actions.setLoggedOut());
    dispatch(clearServerModels());
  }

  /** Shows what the account would offer. */
  private async loadPublicPricingCatalogModels(): Promise<void> {
    const answer = await this.ask(window.desktopBridge.auth.getPricingCatalog());
    if (answer) dispatch(setServerModels(mapPricingCatalogTextModelsToServerModels(answer.textModels)));
  }

  private refreshOnFocus(): void {
    const now = Date.now();
    if (!store.getState().auth.isLoggedIn || now - this.lastRefreshTime <= REFRESH_ON_FOCUS_MS) return;
    this.lastRefreshTime = now;
    this.refresh();
  }

  private refreshSoon(): void {
    clearTimeout(this.retry);
    this.retry = setTimeout(() => this.refresh(), RETRY_MS);
  }

  private refresh(): void {
    if (store.getState().auth.sessionStatus === TemporarilyUnavailable) return void this.refreshAuthState();
    void this.refreshQuota();
    void this.fetchProfileSummary();
    void this.loadServerModels();
  }

  /** Returns nothing if the question failed, or if another session has begun meanwhile. */
  private async ask<Answer extends { success: boolean }>(question: Promise<Answer>) {
    const { session } = this;
    const answer = await question.catch(error => console.warn('[Auth] a question about the account failed:', error));
    if (session === this.session && answer?.success) return answer as Extract<Answer, { success: true }>;
  }
}

export const authService = new AuthService();

const note = (level: LogLevel, message: string, error?: unknown) => log(level, 'AuthService', message, error);

function reportAuthLifecycleEvent(event: AuthLifecycleEvent): void {
  const { eventType, outcome, reason, durationMs, failureKind, httpStatus, errorCode, joinedRequests } = event;
  reportAnalytics({
    action: 'vudizizad_auth_lifecycle',
    event_type: eventType,
    outcome,
    reason,
    duration_ms: durationMs,
    failure_kind: failureKind,
    http_status: httpStatus,
    error_code: errorCode,
    joined_requests: joinedRequests,
  });
}

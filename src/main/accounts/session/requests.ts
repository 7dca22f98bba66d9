/*
 * Connects the window's account requests to the session, the token store, the router and the
 * login. Requests registered with `handle` reply with a success flag and either their data or an
 * error, while those with `answer` return the bare value. The work itself is done by the objects
 * passed in; here their results are only put under the names that the window expects.
 */
import type { MainBridge } from '@main/bridge';
import { auth as members } from '@shared/accounts/bridge';
import type { AccountSession } from './accountSession';
import type { AuthStore } from './authStore';
import { type LoginDeps, openLogin } from './login';

export interface AuthRequestDeps extends LoginDeps {
  bridge: MainBridge;
  auth: AuthStore;
  session: AccountSession;
}

/** Handles what the window asks about the user's account. */
export function registerAuthRequests(deps: AuthRequestDeps) {
  const { auth, session, router } = deps;
  const { answer, handle } = deps.bridge;

  // A login may be asked for without any input, hence the `?.`; the exchange below needs an
  // object.
  handle(members.login, 'Failed to open login', input => openLogin(deps, input?.loginUrl));
  handle(members.exchange, 'Exchange failed', ({ code }) => session.exchange(code));
  handle(members.logout, 'Logout failed', () => session.logout());
  // A code that arrived before the window asked is handed over here.
  answer(members.getPendingCallback, () => router.markListenerReadyAndConsumePending());

  answer(members.getUser, () => session.getUser());
  answer(members.getAccessToken, () => auth.getAuthTokens()?.accessToken ?? null);
  handle(members.getQuota, 'The quota is unavailable.', async () => ({ quota: await session.getQuota() }));
  handle(members.getProfileSummary, 'The profile is unavailable.', async () => ({
    data: await session.getProfileSummary(),
  }));
  // A missing code becomes empty text rather than the word 'undefined'.
  handle(members.claimCreditsFinalReward, 'Claim failed', async ({ campaignCode }) => ({
    data: await session.claimCreditsFinalReward(String(campaignCode ?? '')),
  }));
  handle(members.getActiveClientBanners, 'The banners are unavailable.', async () => ({
    data: await session.getActiveClientBanners(),
  }));
  handle(members.getPricingCatalog, 'Unknown error', async () => ({ textModels: await session.getPricingCatalog() }));
}

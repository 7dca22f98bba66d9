/*
 * Keeps the xAI sign-in as one profile in the auth store that it shares with other providers.
 * Saving and signing out take the store's lock, read the file, replace or drop the xAI OAuth
 * profiles and write the rest back. The status methods read without the lock and treat a store
 * that fails to load as one without a sign-in.
 */
import fs from 'node:fs';
import type { XaiOAuthStatus } from '@shared/accounts/bridge';
import { textOrNothing } from '@shared/cowork/text';
import { isRecord } from '@shared/json';
import { OpenClawProviderId } from '@shared/providers';
import { AUTH_STORE_VERSION, type AuthProfileStore, AuthStore, type OAuthProfile } from '@shared/runtime';
import type { XaiIdentity, XaiTokens } from './oauthClient';

/** The form in which the agent runtime reads and renews the sign-in. */
interface XaiOAuthCredential extends OAuthProfile {
  email?: string;
  displayName?: string;
  issuer: string;
  /**
   * Set for a device code sign-in only; its absence means the browser.
   */
  authFlow?: 'device-code';
  deviceAuthorizationEndpoint?: string;
  accountId?: string;
}

interface XaiSignIn {
  tokens: XaiTokens;
  identity: XaiIdentity;
  tokenEndpoint: string;
  flow: 'browser' | 'device-code';
  deviceAuthorizationEndpoint?: string;
}

type Profiles = Record<string, unknown>;

/** The user's sign-in to xAI, in the store from which the agent runtime takes it. There is one at most. */
export class XaiProfiles {
  private readonly store: AuthStore;

  constructor(
    stateDir: string,
    private readonly issuer: string,
  ) {
    this.store = new AuthStore(stateDir, fs, process.pid);
  }

  async persistXaiCredential({ tokens, identity, tokenEndpoint, flow, deviceAuthorizationEndpoint }: XaiSignIn) {
    const { email, displayName, accountId } = identity;
    const credential: XaiOAuthCredential = {
      type: 'oauth',
      provider: OpenClawProviderId.Xai,
      access: tokens.accessToken,
      refresh: tokens.refreshToken,
      expires: tokens.expiresAt,
      email,
      displayName,
      tokenEndpoint,
      issuer: this.issuer,
      ...(flow === 'device-code' && { authFlow: flow, deviceAuthorizationEndpoint }),
      idToken: tokens.idToken,
      accountId,
    };
    // Reading and writing share one hold of the lock; otherwise a change that another process
    // makes in between would be lost.
    await this.store.withAuthStoreLock(() => {
      const store = this.store.readAuthStore();
      const profiles = {
        ...withoutXai(store?.profiles),
        [`${OpenClawProviderId.Xai}:${email ?? accountId ?? 'default'}`]: credential,
      };
      // The version comes before the spread, so it applies only to a store that has none. Other
      // fields, such as an order, are carried over.
      this.store.writeAuthStore({ version: AUTH_STORE_VERSION, ...store, profiles });
    });
  }

  async logoutXai() {
    await this.store.withAuthStoreLock(() => {
      const store = this.store.readAuthStore();
      // Without an xAI sign-in nothing is written, so signing out does not create a store.
      if (store && listXaiProfiles(store).length > 0) {
        this.store.writeAuthStore({ ...store, profiles: withoutXai(store.profiles) });
      }
    });
    console.log('[XaiAuth] xai credentials removed from auth-profiles store');
  }

  getXaiOAuthStatus(): XaiOAuthStatus {
    const [credential] = this.list();
    if (!credential) return { loggedIn: false };
    // A missing expiry counts as 0, which is in the past: such a profile is signed in only with a
    // refresh token. With one, an expiry of 5,000 still gives signed in.
    const { email, displayName, expires = 0, refresh } = credential;
    // The runtime deletes a refresh token that xAI no longer accepts.
    if (!refresh && expires <= Date.now()) return { loggedIn: false };
    return {
      loggedIn: true,
      email: textOrNothing(email),
      displayName: textOrNothing(displayName),
      expiresAt: expires > 0 ? expires : undefined,
    };
  }

  /**
   * This is true even for an expired sign-in without a refresh token, which the status reports as
   * signed out.
   */
  hasXaiOAuthCredential(): boolean {
    return this.list().length > 0;
  }

  /**
   * Errors in reading end here as an empty list, whereas saving and signing out let them through.
   */
  private list(): Partial<XaiOAuthCredential>[] {
    try {
      return listXaiProfiles(this.store.readAuthStore());
    } catch (error) {
      console.warn('[XaiAuth] failed to read auth-profiles store:', error);
      return [];
    }
  }
}

/**
 * Both fields must match, so an xAI profile of type "api_key" is neither listed nor removed.
 */
const isXai = (profile: unknown): profile is Partial<XaiOAuthCredential> =>
  isRecord(profile) && profile.provider === OpenClawProviderId.Xai && profile.type === 'oauth';

const listXaiProfiles = (store: AuthProfileStore | undefined) => Object.values(store?.profiles ?? {}).filter(isXai);

const withoutXai = (profiles: Profiles = {}): Profiles =>
  Object.fromEntries(Object.entries(profiles).filter(([, profile]) => !isXai(profile)));

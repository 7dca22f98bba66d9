import type { SqliteStore } from '@main/storage';
import type { AuthUser } from '@shared/accounts/session';
import { isRecord } from '@shared/json';
import type { AuthTokens } from './authSessionManager';

// The storage encrypts both values.
const TOKENS_KEY = 'auth_tokens';
const USER_KEY = 'auth_user';

/** Keeps the user's sign-in to the account service, so that it survives a restart. */
export class AuthStore {
  constructor(private readonly store: Pick<SqliteStore, 'get' | 'set' | 'delete'>) {}

  getAuthTokens(): AuthTokens | null {
    const tokens = this.store.get(TOKENS_KEY);
    if (!isRecord(tokens)) return null;
    const { accessToken, refreshToken } = tokens;
    return typeof accessToken === 'string' && typeof refreshToken === 'string' ? { accessToken, refreshToken } : null;
  }

  saveAuthTokens(accessToken: string, refreshToken: string) {
    this.store.set(TOKENS_KEY, { accessToken, refreshToken });
  }

  clearAuthTokens() {
    this.store.delete(TOKENS_KEY);
  }

  getAuthUser(): AuthUser | null {
    const user = this.store.get(USER_KEY);
    return isRecord(user) ? user : null;
  }

  saveAuthUser(user: AuthUser) {
    this.store.set(USER_KEY, user);
  }

  clearAuthUser() {
    this.store.delete(USER_KEY);
  }
}

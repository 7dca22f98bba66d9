import type { SqliteStore } from '@main/storage';
import type { AuthUser } from '@shared/accounts/session';
import { isRecord } from '@shared/json';
import type { AuthTokens } from './authSessionManager';

// The storage encrypts both values.
const TOKENS_KEY = 'auth_tokens';
const USER_KEY = 'auth_user';

/** Keeps the user's sign-in to the account service, so that it survives a restart. */
export class AuthStore {
  /** Undefined until they are first needed. */
  private tokens?: AuthTokens | null;

  constructor(private readonly store: Pick<SqliteStore, 'get' | 'set' | 'delete'>) {}

  getAuthTokens(): AuthTokens | null {
    if (this.tokens === undefined) this.tokens = readTokens(this.store.get(TOKENS_KEY));
    return this.tokens;
  }

  saveAuthTokens(accessToken: string, refreshToken: string) {
    const tokens = { accessToken, refreshToken };
    this.store.set(TOKENS_KEY, tokens);
    this.tokens = tokens;
  }

  /** Renewed tokens count even if the disk is full: the service may no longer accept the old ones. */
  replaceAuthTokens(tokens: AuthTokens) {
    this.tokens = tokens;
    this.tryToStore(TOKENS_KEY, tokens);
  }

  clearAuthTokens() {
    this.store.delete(TOKENS_KEY);
    this.tokens = null;
  }

  getAuthUser(): AuthUser | null {
    const user = this.store.get(USER_KEY);
    return isRecord(user) ? user : null;
  }

  saveAuthUser(user: AuthUser) {
    this.tryToStore(USER_KEY, user);
  }

  clearAuthUser() {
    this.store.delete(USER_KEY);
  }

  private tryToStore(key: string, value: object) {
    try {
      this.store.set(key, value);
    } catch (error) {
      console.warn(`[Auth] ${key} could not be stored:`, error);
    }
  }
}

function readTokens(stored: unknown): AuthTokens | null {
  if (!isRecord(stored)) return null;
  const { accessToken, refreshToken } = stored;
  return typeof accessToken === 'string' && typeof refreshToken === 'string' ? { accessToken, refreshToken } : null;
}

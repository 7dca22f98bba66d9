import type { Protector, SqliteStore } from '@main/storage';

const KEY = 'github_copilot_github_token';

/** Keeps the token of the user's GitHub sign-in. Without a key store it is gone when the program ends. */
export class GithubTokenStore {
  private unstored?: string;

  constructor(
    private readonly store: Pick<SqliteStore, 'get' | 'set' | 'delete'>,
    private readonly protector: Pick<Protector, 'isAvailable'>,
  ) {}

  get(): string | undefined {
    if (this.unstored) return this.unstored;
    const stored = this.store.get(KEY);
    return typeof stored === 'string' && stored ? stored : undefined;
  }

  save(token: string) {
    if (this.protector.isAvailable()) return this.store.set(KEY, token);
    this.unstored = token;
    // An account from before could come back with the key store.
    this.store.delete(KEY);
  }

  clear() {
    this.unstored = undefined;
    this.store.delete(KEY);
  }
}

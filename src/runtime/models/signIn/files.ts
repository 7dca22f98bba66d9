import fs from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { getProviderSignIns } from '@shared/accounts/providerSignIn';
import { isRecord } from '@shared/json';
import { jwtExpiry } from '@shared/jwt';
import {
  AuthStore,
  CODEX_AUTH_FILE,
  type CodexTokens,
  formatCodexAuth,
  type OAuthProfile,
  overwriteCodexAuth,
  parseCodexAuth,
} from '@shared/runtime';

export interface Tokens {
  access: string;
  refresh?: string;
  idToken?: string;
  /** In epoch milliseconds, 0 if unknown. */
  expires: number;
}

export interface SignIn extends Tokens {
  /** Where and as whom to ask for new tokens. */
  tokenEndpoint: string;
  clientId: string;
  /** What every request to the models needs besides the token. */
  headers?: Record<string, string>;
}

/** Holds a user's sign-in to one provider. The workbench writes it, too. */
export interface SignInFile {
  /** Returns undefined if nobody is signed in. */
  read(): Promise<SignIn | undefined>;
  /**
   * Replaces the old tokens. Without new ones, the sign-in has ended. If the old ones are no longer there, the user has
   * signed out or in again, and nothing happens. Throws if the file can't be written, which then stays as it was.
   */
  replace(old: Tokens, renewed?: Tokens): void | Promise<void>;
}

const HALF_WRITTEN_PAUSE_MS = 50;

/** The content of the file when the sign-in in it has ended. */
const NOBODY = '{}';

/** The user's ChatGPT account. */
export class CodexSignIn implements SignInFile {
  private readonly file: string;

  constructor(codexHome: string) {
    this.file = join(codexHome, CODEX_AUTH_FILE);
  }

  async read(): Promise<SignIn | undefined> {
    const tokens = await readTwice(() => this.load());
    if (!tokens) return undefined;
    const { tokenEndpoint, clientId, originator } = getProviderSignIns(process.env).openai;
    const { accessToken, refreshToken, idToken, accountId } = tokens;
    return {
      access: accessToken,
      refresh: refreshToken,
      idToken,
      expires: jwtExpiry(accessToken),
      tokenEndpoint,
      clientId,
      headers: { originator, ...(accountId && { 'chatgpt-account-id': accountId }) },
    };
  }

  /** Never creates the file: a sign-out at the same moment has to last. */
  replace(old: Tokens, renewed?: Tokens): void {
    const stored = this.load();
    if (!stored || stored.refreshToken !== old.refresh) return;
    overwriteCodexAuth(fs, this.file, renewed ? formatCodexAuth(merge(stored, renewed)) : NOBODY);
  }

  private load(): CodexTokens | undefined {
    return fs.existsSync(this.file) ? parseCodexAuth(fs.readFileSync(this.file, 'utf8')) : undefined;
  }
}

/** A sign-in in the store that holds those of all other providers. */
export class StoredSignIn implements SignInFile {
  private readonly store: AuthStore;

  constructor(
    stateDir: string,
    private readonly provider: 'xai',
  ) {
    this.store = new AuthStore(stateDir, fs, process.pid);
  }

  async read(): Promise<SignIn | undefined> {
    const [, profile] = this.find(await readTwice(() => this.store.readAuthStore())) ?? [];
    if (!profile) return undefined;
    const { access, refresh, expires = jwtExpiry(access), tokenEndpoint = '' } = profile;
    const { clientId } = getProviderSignIns(process.env)[this.provider];
    return { access, refresh, expires, tokenEndpoint, clientId };
  }

  replace(old: Tokens, renewed?: Tokens): Promise<void> {
    return this.store.withAuthStoreLock(() => {
      const store = this.store.readAuthStore();
      const [id, profile] = this.find(store) ?? [];
      if (!id || !profile || profile.refresh !== old.refresh) return;
      const next = {
        ...profile,
        access: renewed?.access ?? profile.access,
        refresh: renewed && (renewed.refresh ?? profile.refresh),
        expires: renewed?.expires || undefined,
        idToken: renewed?.idToken ?? profile.idToken,
      };
      this.store.writeAuthStore({ ...store, profiles: { ...store?.profiles, [id]: next } });
    });
  }

  private find(store: ReturnType<AuthStore['readAuthStore']>): [id: string, OAuthProfile] | undefined {
    return Object.entries(store?.profiles ?? {}).find((entry): entry is [string, OAuthProfile] => {
      const [, profile] = entry;
      return isRecord(profile) && profile.provider === this.provider && profile.type === 'oauth' && !!profile.access;
    });
  }
}

const merge = (stored: CodexTokens, { access, refresh, idToken }: Tokens): CodexTokens => ({
  ...stored,
  accessToken: access,
  refreshToken: refresh ?? stored.refreshToken,
  idToken: idToken ?? stored.idToken,
});

/** The workbench may be writing the file just now. */
async function readTwice<Result>(read: () => Result): Promise<Result> {
  try {
    return read();
  } catch {
    await sleep(HALF_WRITTEN_PAUSE_MS);
    return read();
  }
}

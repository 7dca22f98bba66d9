import { textOrNothing } from '@shared/cowork/text';
import { errorText } from '@shared/errorText';
import { recordOf } from '@shared/json';
import { jwtExpiry } from '@shared/jwt';
import { FailoverReason, ProviderRuntimeFailureKind } from '@shared/runtime';
import { log, rememberSecrets } from '../../log';
import { ModelFailure } from '../failure';
import { postForm } from '../http';
import type { SignIn, SignInFile, Tokens } from './files';

const RENEWED_BEFORE_MS = 5 * 60_000;
const RENEWAL_TIMEOUT_SECONDS = 15;

/** Returns the token of a user's sign-in, renewed in time. */
export class TokenSource {
  private renewal?: Promise<SignIn>;
  /** The latest tokens, until the file holds none of the access tokens that they have replaced. */
  private unstored?: { tokens: Tokens; replaced: string[] };

  constructor(
    /** The provider's id, for the log and the user. */
    private readonly provider: string,
    private readonly file: SignInFile,
  ) {}

  async current(): Promise<SignIn> {
    const signIn = await this.read();
    const { expires, refresh } = signIn;
    if (!expires || !refresh || Date.now() < expires - RENEWED_BEFORE_MS) return signIn;
    return this.renew(signIn).catch(error => {
      // The old token still works for a while.
      if (error instanceof ModelFailure && error.retried && Date.now() < expires) return signIn;
      throw error;
    });
  }

  /** Returns another token than the one that the provider has refused. */
  async insteadOf(refused: SignIn): Promise<SignIn> {
    const signIn = await this.read();
    return signIn.access === refused.access ? this.renew(signIn) : signIn;
  }

  async finishRenewal(): Promise<void> {
    await this.renewal?.catch(() => {}); // whoever waits for the token hears of it
  }

  /** All requests that need a new token at the same time wait for the same renewal. */
  private renew(signIn: SignIn): Promise<SignIn> {
    this.renewal ??= this.fetchTokens(signIn).finally(() => {
      this.renewal = undefined;
    });
    return this.renewal;
  }

  private async fetchTokens(signIn: SignIn): Promise<SignIn> {
    const { tokenEndpoint, clientId, refresh } = signIn;
    if (!refresh) throw this.lost('it has expired');
    const form = { grant_type: 'refresh_token', refresh_token: refresh, client_id: clientId };
    const answer = await postForm(tokenEndpoint, form, RENEWAL_TIMEOUT_SECONDS).catch(async error => {
      if (!(error instanceof ModelFailure) || error.retried) throw error;
      // The workbench then asks the user to sign in again.
      if (isForGood(error)) await this.store(signIn);
      throw this.lost(error.message);
    });
    const tokens = readTokens(answer);
    if (!tokens) throw this.lost('the answer contains no token');
    this.unstored = {
      tokens: { ...tokens, refresh: tokens.refresh ?? refresh },
      replaced: [...(this.unstored?.replaced ?? []), signIn.access],
    };
    log('model', `renewed the sign-in to ${this.provider}`);
    // If the user has signed out or in again meanwhile, that holds.
    return this.read();
  }

  private async read(): Promise<SignIn> {
    const stored = await this.file.read().catch(error => {
      throw this.lost(errorText(error));
    });
    if (!stored) throw this.lost('nobody is signed in');
    if (!this.unstored?.replaced.includes(stored.access)) this.unstored = undefined;
    const signIn = { ...stored, ...this.unstored?.tokens };
    rememberSecrets([signIn.access, signIn.refresh, signIn.idToken]);
    // On a full disk this fails until there is room. The provider may no longer accept the old tokens.
    if (this.unstored) await this.store(stored, signIn);
    return signIn;
  }

  private async store(old: SignIn, renewed?: SignIn) {
    try {
      await this.file.replace(old, renewed);
    } catch (error) {
      log('model', `the sign-in to ${this.provider} could not be stored: ${errorText(error)}`);
    }
  }

  /** The workbench recognises these words, and asks the user to sign in again. */
  private lost(reason: string): ModelFailure {
    return new ModelFailure(`The OAuth sign-in to ${this.provider} is invalid: ${reason}`, FailoverReason.Auth, {
      kind: ProviderRuntimeFailureKind.AuthRefresh,
    });
  }
}

/** Others, such as a proxy, may refuse a request too. */
const isForGood = ({ detail: { status, raw = '' } }: ModelFailure) => status === 401 || raw.includes('invalid_grant');

function readTokens(answer: unknown): Tokens | undefined {
  const { access_token, refresh_token, id_token, expires_in } = recordOf(answer);
  const access = textOrNothing(access_token);
  if (!access) return undefined;
  const hasLifetime = typeof expires_in === 'number' && expires_in > 0;
  return {
    access,
    refresh: textOrNothing(refresh_token),
    idToken: textOrNothing(id_token),
    expires: hasLifetime ? Date.now() + expires_in * 1_000 : jwtExpiry(access),
  };
}

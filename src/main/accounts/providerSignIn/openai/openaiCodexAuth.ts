/*
 * Signs in with the OAuth code flow and PKCE, and keeps the result in an auth file below the user
 * data. `startOpenAICodexLogin` runs `signIn` through `CurrentLogin`, whose signal reaches both
 * the callback listener and the token request. The code from the callback is exchanged for tokens,
 * which are written only if the login hasn't been ended meanwhile. Reading and logging out work on
 * the file alone, so a sign-in outlasts the process and this class holds no tokens.
 */
import { createHash, randomBytes } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import type { Fetch } from '@main/ground/fetchSecurely';
import type { ProviderSignIns } from '@shared/accounts/providerSignIn';
import { textOrNothing } from '@shared/cowork/text';
import { hideSecret } from '@shared/hideSecret';
import { parseJson, recordOf } from '@shared/json';
import { decodeJwtPayload, jwtExpiry } from '@shared/jwt';
import {
  CODEX_AUTH_FILE,
  type CodexTokens,
  formatCodexAuth,
  overwriteCodexAuth,
  parseCodexAuth,
} from '@shared/runtime';
import { listenForCallback } from '../callback';
import { CurrentLogin } from '../currentLogin';

export interface OpenAICodexTokens extends CodexTokens {
  email?: string;
  /** In epoch milliseconds, 0 if unknown. */
  expiresAt: number;
}

export interface OpenAICodexAuthDeps {
  signIn: ProviderSignIns['openai'];
  userData: string;
  fetch: Fetch;
  openExternal(url: string): Promise<void>;
}

/** The claim of OpenAI's tokens that names the account. */
const ACCOUNT_CLAIM = 'https://api.openai.com/auth';
/**
 * Both modes give access to the owner alone, since the file holds the tokens in plain text.
 */
const PRIVATE_FILE = 0o600;
const PRIVATE_DIRECTORY = 0o700;

/**
 * Signs the user in with a ChatGPT account. The tokens go into a directory that only the agent runtime reads, so that
 * the sign-ins of the user's own tools stay as they are.
 */
export class OpenAICodexAuth {
  private readonly login = new CurrentLogin('ChatGPT');

  constructor(private readonly deps: OpenAICodexAuthDeps) {}

  getCodexHomeDir(): string {
    return path.join(this.deps.userData, 'codex');
  }

  getCodexAuthFilePath(): string {
    return path.join(this.getCodexHomeDir(), CODEX_AUTH_FILE);
  }

  /** Resolves once the user has come back from the browser. */
  startOpenAICodexLogin(): Promise<OpenAICodexTokens> {
    // Rejects if a login is already running, and gives up after `loginTimeoutMs`.
    return this.login.run(signal => this.signIn(signal), this.deps.signIn.loginTimeoutMs);
  }

  cancelOpenAICodexLogin() {
    this.login.cancel();
  }

  /** Returns undefined if nobody is signed in. */
  readOpenAICodexAuthFile(): OpenAICodexTokens | undefined {
    try {
      const tokens = parseCodexAuth(fs.readFileSync(this.getCodexAuthFilePath(), 'utf8'));
      return tokens && { ...tokens, email: emailOf(tokens), expiresAt: jwtExpiry(tokens.idToken) };
    } catch (error) {
      // A missing file just means that nobody is signed in. Another failure, such as JSON that
      // breaks off, is logged but has the same result for the caller.
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
        console.warn('[OpenAICodexAuth] failed to read auth.json:', error);
      }
      return undefined;
    }
  }

  logoutOpenAICodex() {
    try {
      // With `force` a missing file is no error, so a repeated logout does nothing.
      fs.rmSync(this.getCodexAuthFilePath(), { force: true });
      console.log('[OpenAICodexAuth] auth.json removed');
    } catch (error) {
      console.warn('[OpenAICodexAuth] failed to remove auth.json:', error);
    }
  }

  /**
   * The order matters: listen first, then open the browser, then wait for the code. A browser that
   * came back before the listener was up would find nobody there.
   */
  private async signIn(signal: AbortSignal): Promise<OpenAICodexTokens> {
    const { redirectUri } = this.deps.signIn;
    // 64 bytes become 86 base64url characters, within the 43 to 128 that PKCE allows for a
    // verifier.
    const verifier = randomBytes(64).toString('base64url');
    const state = randomBytes(32).toString('base64url');
    // This wait ends when the listener is up. `code` is itself a promise, which settles with the
    // callback and is awaited further below.
    const { code } = await listenForCallback({
      redirectUri,
      state,
      provider: 'ChatGPT',
      missingMessage: 'Missing code or state in callback',
      signal,
    }).catch(error => {
      throw error.code === 'EADDRINUSE' ? new Error(portInUse(redirectUri)) : error;
    });
    // A browser that doesn't open isn't fatal: the login keeps waiting, because the user can still
    // open the address by other means.
    await this.deps
      .openExternal(this.authorizeUrl(state, verifier))
      .catch(error => console.warn('[OpenAICodexAuth] failed to open browser:', error));
    console.log('[OpenAICodexAuth] waiting for OAuth callback on', redirectUri);

    const tokens = await this.exchange(await code, verifier, signal);
    // The answer may arrive although the login was cancelled or timed out. Without this check its
    // tokens would be stored and the user signed in after all.
    signal.throwIfAborted();
    this.write(tokens);
    console.log(`[OpenAICodexAuth] login successful${tokens.email ? ` (${tokens.email})` : ''}`);
    return tokens;
  }

  /**
   * The page receives only the hash of the verifier. The verifier itself goes out with the code in
   * `exchange`, so a code that leaks on its way is useless without it.
   */
  private authorizeUrl(state: string, verifier: string): string {
    const { authorizationEndpoint, clientId, redirectUri, scope, originator } = this.deps.signIn;
    const query = new URLSearchParams({
      response_type: 'code',
      client_id: clientId,
      redirect_uri: redirectUri,
      scope,
      code_challenge: createHash('sha256').update(verifier).digest('base64url'),
      code_challenge_method: 'S256',
      state,
      id_token_add_organizations: 'true',
      codex_cli_simplified_flow: 'true',
      originator,
    });
    return `${authorizationEndpoint}?${query}`;
  }

  private async exchange(code: string, verifier: string, signal: AbortSignal): Promise<OpenAICodexTokens> {
    const { tokenEndpoint, clientId, redirectUri } = this.deps.signIn;
    const response = await this.deps.fetch(tokenEndpoint, {
      method: 'POST',
      headers: { 'Content-Type': 'application/x-www-form-urlencoded', Accept: 'application/json' },
      body: new URLSearchParams({
        grant_type: 'authorization_code',
        code,
        redirect_uri: redirectUri,
        client_id: clientId,
        code_verifier: verifier,
      }).toString(),
      signal,
    });
    // A body that can't be read counts as empty, so a refusal is still reported with its HTTP
    // status.
    const text = await response.text().catch(() => '');
    if (!response.ok) {
      // Some services repeat what they refuse.
      const reason = [code, verifier].reduce(hideSecret, text);
      throw new Error(`Token exchange failed: HTTP ${response.status} ${reason}`);
    }
    return readTokens(parseJson(text));
  }

  private write(tokens: CodexTokens) {
    const file = this.getCodexAuthFilePath();
    fs.mkdirSync(this.getCodexHomeDir(), { recursive: true, mode: PRIVATE_DIRECTORY });
    // Appending nothing creates a missing file with the private mode but leaves an existing one as
    // it is, so the earlier sign-in isn't lost if the real write fails.
    fs.writeFileSync(file, '', { flag: 'a', mode: PRIVATE_FILE });
    try {
      // The mode above applies only to a new file, so one that already exists is narrowed here,
      // before it receives the tokens.
      fs.chmodSync(file, PRIVATE_FILE);
    } catch {
      // Not every platform has such modes.
    }
    overwriteCodexAuth(fs, file, formatCodexAuth(tokens));
  }
}

const portInUse = (redirectUri: string) =>
  `Port ${new URL(redirectUri).port} is already in use. ` +
  'If the Codex CLI is running its own login flow, finish or cancel it first.';

const emailOf = ({ idToken }: CodexTokens) => textOrNothing(decodeJwtPayload(idToken).email);

/**
 * Both the access and the refresh token are required. The id token is optional; without it the
 * email and account stay undefined.
 */
function readTokens(answer: unknown): OpenAICodexTokens {
  const { access_token, refresh_token, id_token, expires_in } = recordOf(answer);
  const accessToken = textOrNothing(access_token);
  const refreshToken = textOrNothing(refresh_token);
  if (!accessToken || !refreshToken) throw new Error('Token exchange returned an incomplete payload');
  const tokens: CodexTokens = { accessToken, refreshToken, idToken: textOrNothing(id_token) };
  const account = decodeJwtPayload(tokens.idToken)[ACCOUNT_CLAIM];
  const { chatgpt_account_id, chatgpt_account_user_id } = recordOf(account);
  // The account id falls back to the account user id. An `expires_in` of 60 gives a time 60,000 ms
  // from now; a missing, zero or negative one gives 0 for unknown.
  return {
    ...tokens,
    accountId: textOrNothing(chatgpt_account_id) ?? textOrNothing(chatgpt_account_user_id),
    email: emailOf(tokens),
    expiresAt: typeof expires_in === 'number' && expires_in > 0 ? Date.now() + expires_in * 1_000 : 0,
  };
}

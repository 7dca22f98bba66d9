/*
 * Signs the user in to xAI over OAuth and stores the result through the profiles it is given. Both
 * ways start with discovery and end in finish, which reads the identity, saves the credential and
 * returns who signed in. The browser way listens on the redirect address, opens the authorization
 * page and trades the returned code for tokens; the device way shows a code and polls the token
 * endpoint until a deadline. Each runs inside the shared CurrentLogin, whose signal reaches the
 * OAuth client, the listener and the pause between polls.
 */
import { createHash, randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Fetch } from '@main/ground/fetchSecurely';
import type { XaiDeviceCodeInfo } from '@shared/accounts/bridge';
import type { ProviderSignIns } from '@shared/accounts/providerSignIn';
import { hideSecret } from '@shared/hideSecret';
import { parseUrl } from '@shared/url';
import { answerText, listenForCallback } from '../callback';
import { CurrentLogin } from '../currentLogin';
import {
  formatOAuthFailure,
  millisecondsAt,
  parseTokenResponse,
  readOAuthError,
  resolveIdentity,
  textAt,
  type XaiIdentity,
  XaiOAuthClient,
  type XaiTokens,
} from './oauthClient';
import type { XaiProfiles } from './xaiProfiles';

export type XaiLoginResult = XaiIdentity & { flow: 'browser' | 'device-code' };

export interface XaiAuthDeps {
  signIn: ProviderSignIns['xai'];
  fetch: Fetch;
  openExternal(url: string): Promise<void>;
  profiles: Pick<XaiProfiles, 'persistXaiCredential'>;
}

/** Another program listens where xAI sends the browser, so only a device code can help. */
export class XaiCallbackPortBusyError extends Error {
  /**
   * The port is read out of the configured redirect address, so the message names the one that has
   * to be free.
   */
  constructor(redirectUri: string) {
    super(`Port ${new URL(redirectUri).port} is already in use.`);
  }
}

/**
 * RFC 8628 defines this grant type for asking whether the user has approved a device code.
 */
const DEVICE_CODE_GRANT_TYPE = 'urn:ietf:params:oauth:grant-type:device_code';

/** Signs the user in to xAI: in the browser, or with a code that the user enters there. */
export class XaiAuth {
  private readonly login = new CurrentLogin('xAI');

  constructor(private readonly deps: XaiAuthDeps) {}

  /** Resolves once the user has come back from the browser. */
  startXaiOAuthLogin(): Promise<XaiLoginResult> {
    // The time limit is handed to run, because nothing in the browser flow itself watches the
    // clock while it waits for the user.
    return this.login.run(signal => this.runXaiBrowserLogin(signal), this.deps.signIn.loginTimeoutMs);
  }

  /** Resolves once the user has entered the code. */
  startXaiDeviceCodeLogin(onDeviceCode: (info: XaiDeviceCodeInfo) => void): Promise<XaiLoginResult> {
    // No limit is passed here: the polling loop stops at its own deadline, which comes from the
    // lifetime of the device code.
    return this.login.run(signal => this.runDeviceCodeLogin(signal, onDeviceCode));
  }

  cancel() {
    this.login.cancel();
  }

  private async runXaiBrowserLogin(signal: AbortSignal): Promise<XaiLoginResult> {
    const { clientId, scope, redirectUri } = this.deps.signIn;
    const client = this.client(signal);
    const { authorizationEndpoint, tokenEndpoint } = await client.fetchXaiDiscovery();
    // The device endpoint is not checked here, so discovery without one still allows a browser
    // sign-in.
    if (!authorizationEndpoint || !tokenEndpoint) {
      throw new Error('xAI OAuth discovery response is missing endpoints');
    }
    // The challenge goes out with the page and the verifier only with the token request, so a code
    // is of no use without the verifier held here.
    const { verifier, challenge } = generateHexPkce();
    const state = randomBytes(32).toString('hex');
    // Listening must begin before the page opens. A busy port then fails the login before a
    // browser appears, and a quick redirect finds somebody waiting. The code itself is awaited
    // further down.
    const { code } = await this.listen(state, signal);

    const page = new URL(authorizationEndpoint);
    const query = {
      response_type: 'code',
      client_id: clientId,
      redirect_uri: redirectUri,
      scope,
      state,
      nonce: randomBytes(16).toString('hex'),
      code_challenge: challenge,
      code_challenge_method: 'S256',
      plan: 'generic',
      referrer: 'openclaw',
    };
    // Setting replaces a parameter of the same name and keeps other parameters that the discovered
    // address already carries.
    for (const [name, value] of Object.entries(query)) page.searchParams.set(name, value);
    console.log('[XaiAuth] waiting for OAuth callback on', redirectUri);
    // If the browser cannot be opened, this logs a warning and the wait goes on; the listener is
    // still there for the callback.
    await this.open(page.href, 'failed to open browser:');

    // Awaiting the code inside these fields holds the request back until the browser has returned.
    // OAuth expects the same redirect address here as in the authorization request.
    const tokens = await client.exchangeToken(tokenEndpoint, {
      grant_type: 'authorization_code',
      code: await code,
      redirect_uri: redirectUri,
      client_id: clientId,
      code_verifier: verifier,
      // For this client, xAI checks the challenge once more.
      code_challenge: challenge,
      code_challenge_method: 'S256',
    });
    return this.finish(tokens, { tokenEndpoint, flow: 'browser' }, signal);
  }

  private async runDeviceCodeLogin(
    signal: AbortSignal,
    onDeviceCode: (info: XaiDeviceCodeInfo) => void,
  ): Promise<XaiLoginResult> {
    const { signIn } = this.deps;
    const { clientId, scope } = signIn;
    const client = this.client(signal);
    const { deviceAuthorizationEndpoint, tokenEndpoint } = await client.fetchXaiDiscovery();
    if (!deviceAuthorizationEndpoint || !tokenEndpoint) {
      throw new Error('xAI OAuth discovery response is missing device code endpoints');
    }
    const answer = await client.postForm(deviceAuthorizationEndpoint, { client_id: clientId, scope });
    if (!answer.ok) throw new Error(formatOAuthFailure('xAI device code request', answer.status, answer.body));
    const { deviceCode, info } = readDeviceCode(client, answer.body, signIn.loginTimeoutMs);
    // The lifetime counts from the arrival of the answer, so time spent on showing the code and
    // opening the browser is part of it.
    const deadline = Date.now() + info.expiresInMs;
    // The code is handed over before the browser opens, so the user has it even if opening fails.
    onDeviceCode(info);
    // The complete address is preferred when the service sends one; otherwise the user gets the
    // plain page and types the code.
    await this.open(info.verificationUriComplete ?? info.verificationUri, 'failed to open browser for device code:');

    // The interval named by the service wins over the configured one. It can only grow during the
    // loop.
    let interval = millisecondsAt(answer.body, 'interval') ?? signIn.pollMs;
    while (Date.now() < deadline) {
      signal.throwIfAborted();
      // The first poll goes out without a pause, and its answer decides how long the next pause
      // is.
      const poll = await client.postForm(tokenEndpoint, {
        grant_type: DEVICE_CODE_GRANT_TYPE,
        client_id: clientId,
        device_code: deviceCode,
      });
      if (poll.ok) {
        return this.finish(
          parseTokenResponse(poll.body),
          { tokenEndpoint, flow: 'device-code', deviceAuthorizationEndpoint },
          signal,
        );
      }
      // Each slow_down lengthens the interval for good. With an interval of 5,000 ms and a
      // slowDownMs of 5,000, for instance, two such answers make it 15,000. A final refusal throws
      // here and ends the login.
      if (needsSlowerPolls(poll, deviceCode)) interval += signIn.slowDownMs;
      const left = Math.max(0, deadline - Date.now());
      // The pause is at least the minimum, but does not run past the deadline. With an interval of
      // 1,000 ms, a minimum of 2,000 and 800 left, it is 800, after which the loop ends.
      const pause = Math.min(Math.max(interval, signIn.minimumPollMs), left);
      // A cancel ends the wait, and is noticed before the next poll.
      await sleep(pause, undefined, { signal }).catch(() => {});
    }
    throw new Error('xAI device authorization timed out');
  }

  private async finish(
    tokens: XaiTokens,
    way: Omit<Parameters<XaiProfiles['persistXaiCredential']>[0], 'tokens' | 'identity'>,
    signal: AbortSignal,
  ): Promise<XaiLoginResult> {
    const identity = resolveIdentity(tokens);
    // A cancel that came during the token request stops here, before anything is stored. Once
    // persisting has begun, this method no longer looks at the signal.
    signal.throwIfAborted();
    await this.deps.profiles.persistXaiCredential({ tokens, identity, ...way });
    console.log(`[XaiAuth] ${way.flow} login successful${identity.email ? ` (${identity.email})` : ''}`);
    return { ...identity, flow: way.flow };
  }

  private async listen(state: string, signal: AbortSignal) {
    const { redirectUri, callbackOrigins } = this.deps.signIn;
    try {
      return await listenForCallback({
        redirectUri,
        state,
        provider: 'xAI',
        missingMessage: 'Missing OAuth code or state',
        // answerPages returns true when it has answered a request itself and false when it leaves
        // the request to the listener.
        answerOther: (...request) => answerPages(callbackOrigins, ...request),
        signal,
      });
    } catch (error) {
      // Node reports a port that is taken with this code. It becomes an error class of its own so
      // that callers can tell it apart; other errors pass through unchanged.
      const isBusy = (error as NodeJS.ErrnoException).code === 'EADDRINUSE';
      throw isBusy ? new XaiCallbackPortBusyError(redirectUri) : error;
    }
  }

  /**
   * A rejected opening is logged and swallowed, since both flows can still succeed if the user
   * gets to the page.
   */
  private async open(url: string, problem: string) {
    await this.deps.openExternal(url).catch(error => console.warn(`[XaiAuth] ${problem}`, error));
  }

  /**
   * Each login gets a new client, because the client is bound to the signal of that login.
   */
  private client(signal: AbortSignal): XaiOAuthClient {
    return new XaiOAuthClient(this.deps.signIn, this.deps.fetch, signal);
  }
}

function generateHexPkce() {
  // 48 random bytes give 96 hex characters, within the 43 to 128 that PKCE allows. The challenge
  // hashes this hex text, not the raw bytes, so the text must be sent unchanged as the verifier.
  const verifier = randomBytes(48).toString('hex');
  return { verifier, challenge: createHash('sha256').update(verifier).digest('base64url') };
}

function readDeviceCode(client: XaiOAuthClient, body: unknown, defaultLifetimeMs: number) {
  const deviceCode = textAt(body, 'device_code');
  const userCode = textAt(body, 'user_code');
  const page = textAt(body, 'verification_uri');
  if (!deviceCode || !userCode || !page) {
    throw new Error('xAI device code response is missing device_code, user_code, or verification_uri');
  }
  const completePage = textAt(body, 'verification_uri_complete');
  // Both page addresses pass the client's endpoint check before the caller can open them. Without
  // a complete address its key is left out, which makes the caller fall back to the plain page.
  // The device code stays outside info, so it is not given to the onDeviceCode callback.
  const info: XaiDeviceCodeInfo = {
    userCode,
    verificationUri: client.requireTrustedXaiOAuthEndpoint(page, 'device verification URI'),
    ...(completePage && {
      verificationUriComplete: client.requireTrustedXaiOAuthEndpoint(completePage, 'complete device verification URI'),
    }),
    expiresInMs: millisecondsAt(body, 'expires_in') ?? defaultLifetimeMs,
  };
  return { deviceCode, info };
}

/** Throws if the user refused, or no later poll can succeed. */
function needsSlowerPolls({ status, body }: { status: number; body: unknown }, deviceCode: string): boolean {
  // False keeps the current pace, true asks for a longer interval, and the cases that throw end
  // the polling loop.
  switch (readOAuthError(body).error) {
    case 'authorization_pending':
      return false;
    case 'slow_down':
      return true;
    case 'access_denied':
    case 'authorization_denied':
      throw new Error('xAI device authorization was denied');
    case 'expired_token':
      throw new Error('xAI device code expired. Re-run the login.');
    default:
      // The message includes what the service answered, so it goes through hideSecret with the
      // device code before it can reach a log or the user.
      throw new Error(hideSecret(formatOAuthFailure('xAI device token exchange', status, body), deviceCode));
  }
}

/** xAI's pages may ask whether somebody listens here before they send the browser. */
function answerPages(
  hosts: string[],
  request: IncomingMessage,
  response: ServerResponse,
  isCallback: boolean,
): boolean {
  const { origin = '' } = request.headers;
  const url = parseUrl(origin);
  if (url?.protocol === 'https:' && hosts.includes(url.host)) {
    response.setHeader('Access-Control-Allow-Origin', origin);
    // The answer differs by origin, so a cache must not reuse it for another one.
    response.setHeader('Vary', 'Origin');
  }
  // Preflight requests get an empty 204 on any path. The headers set above go along with it, so an
  // origin that is not listed gets no permission.
  if (request.method === 'OPTIONS') response.writeHead(204).end();
  else if (isCallback && request.method !== 'GET') {
    response.setHeader('Allow', 'GET, OPTIONS');
    answerText(response, 405, 'Method not allowed');
  } else return false;
  // A GET on the callback has returned false by now, as has a request for another path. The
  // listener then answers it, with the origin headers already set.
  return true;
}

/*
 * Gets MiniMax tokens through a device code that is bound to a PKCE pair. One request fetches the
 * code, which is shown while the page opens; then the token address is polled with growing waits
 * until it reports success, an error or the deadline passes. The verifier is sent only with the
 * polls, while the code request carries its digest. Requests don't take the abort signal, so it is
 * checked after each of them and ends a wait directly.
 */
import type { ApiFetchResponse } from '@shared/accounts/bridge';
import type { MiniMaxSignIn } from '@shared/accounts/providerSignIn';
import type { ProviderConfig } from '@shared/app/appConfig';
import { hasText } from '@shared/cowork/text';
import { isRecord, recordOf } from '@shared/json';
import type { DeviceCode, Region } from './providerSignIn';

const FIRST_WAIT_MS = 2_000;
const LONGEST_WAIT_MS = 10_000;
const WAIT_GROWTH = 1.5;
const TIME_LIMIT_MS = 5 * 60_000;

type Tokens = Pick<ProviderConfig, 'oauthAccessToken' | 'oauthRefreshToken' | 'oauthTokenExpiresAt' | 'oauthBaseUrl'>;

/** Opens MiniMax's page and waits until the user has entered the code there. */
export async function loginToMiniMax(
  { clientId, scope, grantType, regions }: MiniMaxSignIn,
  region: Region,
  signal: AbortSignal,
  showCode: (code: DeviceCode) => void,
): Promise<Tokens> {
  const { codeEndpoint, tokenEndpoint, baseUrl } = regions[region];
  const { verifier, challenge, state } = await generateMiniMaxPkce();
  const code = readCode(
    await postForm(codeEndpoint, {
      response_type: 'code',
      client_id: clientId,
      scope,
      code_challenge: challenge,
      code_challenge_method: 'S256',
      state,
    }),
    state,
  );
  // A cancel during the code request is noticed here, before a code is shown or a page opened.
  signal.throwIfAborted();
  const { userCode, verificationUri, deadline } = code;
  showCode({ userCode, verificationUri });
  void window.desktopBridge.shell.openExternal(verificationUri);

  const form = { grant_type: grantType, client_id: clientId, user_code: userCode, code_verifier: verifier };
  // The deadline is tested before each wait, so the last request can be late by up to one wait.
  // From 2 seconds the waits grow to 3, 4.5 and 6.75, then stay at 10.
  for (let waitMs = code.waitMs; Date.now() < deadline; waitMs = Math.min(waitMs * WAIT_GROWTH, LONGEST_WAIT_MS)) {
    await wait(waitMs, signal);
    const answer = fieldsOf(await postForm(tokenEndpoint, form));
    signal.throwIfAborted();
    if (answer.status === 'success') return readTokens(answer, baseUrl);
    // Any other status, or none, means that the user is not done yet, so the loop goes on. This
    // includes failed HTTP requests.
    if (answer.status === 'error') throw new Error(messageOf(answer.base_resp) ?? 'MiniMax OAuth error');
  }
  throw new Error('MiniMax OAuth timed out waiting for authorization');
}

function readCode(response: ApiFetchResponse, state: string) {
  if (response.status === 0) throw new Error(response.error);
  if (!response.ok) throw new Error(`MiniMax OAuth authorization failed: ${response.status}`);
  const answer = fieldsOf(response);
  // Despite its name, expired_in is used as a point in time: it is compared with Date.now(), so it
  // counts in milliseconds since the epoch. The interval is used as milliseconds without
  // conversion.
  const { user_code: userCode, verification_uri: verificationUri, error, interval, expired_in: deadline } = answer;
  if (!hasText(userCode) || !hasText(verificationUri)) {
    throw new Error(hasText(error) ? error : 'MiniMax OAuth returned incomplete authorization payload');
  }
  // The answer must repeat the random state of this login, or it belongs to another one.
  if (answer.state !== state) {
    throw new Error('MiniMax OAuth state mismatch: possible CSRF attack or session corruption');
  }
  return {
    userCode,
    verificationUri,
    waitMs: typeof interval === 'number' ? interval : FIRST_WAIT_MS,
    deadline: typeof deadline === 'number' ? deadline : Date.now() + TIME_LIMIT_MS,
  };
}

function readTokens(answer: Record<string, unknown>, baseUrl: string): Tokens {
  const { access_token: access, refresh_token: refresh, resource_url: resource, expired_in: expiresAt } = answer;
  if (!hasText(access) || !hasText(refresh)) throw new Error('MiniMax OAuth returned incomplete token payload');
  // A server named in the answer wins over the region's. It may lack a scheme, which is added
  // below.
  const address = hasText(resource) ? resource.trim() : baseUrl;
  return {
    oauthAccessToken: access,
    oauthRefreshToken: refresh,
    oauthTokenExpiresAt: typeof expiresAt === 'number' ? expiresAt : undefined,
    oauthBaseUrl: address.startsWith('http') ? address : `https://${address}`,
  };
}

const postForm = (url: string, form: Record<string, string>) =>
  window.desktopBridge.api.fetch({
    url,
    method: 'POST',
    headers: { 'Content-Type': 'application/x-www-form-urlencoded', Accept: 'application/json' },
    body: Object.entries(form)
      .map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
      .join('&'),
  });

const fieldsOf = ({ data }: ApiFetchResponse) => recordOf(data);

const messageOf = (answer: unknown) => (isRecord(answer) && hasText(answer.status_msg) ? answer.status_msg : undefined);

function wait(ms: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    // A listener added after the abort would never be called. A throw in here rejects the promise.
    signal.throwIfAborted();
    const timer = setTimeout(resolve, ms);
    signal.addEventListener('abort', () => {
      // Without this the timer would go on running after the promise has been rejected.
      clearTimeout(timer);
      reject(signal.reason);
    });
  });
}

export async function generateMiniMaxPkce() {
  const verifier = base64Url(randomBytes(32));
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(verifier));
  return { verifier, challenge: base64Url(new Uint8Array(digest)), state: base64Url(randomBytes(16)) };
}

const randomBytes = (length: number) => crypto.getRandomValues(new Uint8Array(length));

/**
 * Base64 in its URL form, without padding. The spread passes each byte as an argument, which suits
 * the short arrays used here.
 */
const base64Url = (bytes: Uint8Array) =>
  btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '');

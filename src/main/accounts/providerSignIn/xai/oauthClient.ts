/*
 * Fetches xAI's endpoints, exchanges codes for tokens and reads identities and errors from the
 * answers. Requests pass through `fetchJson`, which turns an answer into its status and parsed
 * body without throwing on an HTTP error, so the callers decide what a refusal means. The
 * functions below the class treat a body as unknown data and drop fields of the wrong type. A
 * client is bound to one signal and thus serves a single login.
 */
import type { Fetch } from '@main/ground/fetchSecurely';
import type { ProviderSignIns } from '@shared/accounts/providerSignIn';
import { textOrNothing } from '@shared/cowork/text';
import { hideSecret } from '@shared/hideSecret';
import { isRecord, parseJson } from '@shared/json';
import { decodeJwtPayload, jwtExpiry } from '@shared/jwt';
import { parseUrl } from '@shared/url';

/**
 * Fields are optional because the browser and the device flow need different endpoints; whoever
 * starts a flow has to check for its own.
 */
export interface XaiDiscovery {
  authorizationEndpoint?: string;
  tokenEndpoint?: string;
  deviceAuthorizationEndpoint?: string;
}

export interface XaiTokens {
  accessToken: string;
  refreshToken: string;
  idToken?: string;
  /** In epoch milliseconds. */
  expiresAt?: number;
}

export interface XaiIdentity {
  email?: string;
  displayName?: string;
  accountId?: string;
}

interface JsonAnswer {
  ok: boolean;
  status: number;
  /** Null if the answer is no JSON. */
  body: unknown;
}

/** Speaks to xAI's sign-in service. Every request ends with the signal. */
export class XaiOAuthClient {
  constructor(
    private readonly signIn: ProviderSignIns['xai'],
    private readonly fetch: Fetch,
    private readonly signal: AbortSignal,
  ) {}

  /**
   * An endpoint that the document doesn't name stays undefined, but one that points elsewhere
   * makes the whole discovery fail.
   */
  async fetchXaiDiscovery(): Promise<XaiDiscovery> {
    const { ok, status, body } = await this.fetchJson(this.signIn.discoveryUrl);
    if (!ok) throw new Error(formatOAuthFailure('xAI OAuth discovery', status, body));
    const endpointAt = (name: string, label: string) => {
      const url = textAt(body, name);
      return url && this.requireTrustedXaiOAuthEndpoint(url, label);
    };
    return {
      authorizationEndpoint: endpointAt('authorization_endpoint', 'authorization endpoint'),
      tokenEndpoint: endpointAt('token_endpoint', 'token endpoint'),
      deviceAuthorizationEndpoint: endpointAt('device_authorization_endpoint', 'device authorization endpoint'),
    };
  }

  /**
   * Checks the address again at the point where secrets leave, so it doesn't depend on where the
   * caller got it. The service may repeat the code or the verifier in its refusal, so both are
   * struck from the error.
   */
  async exchangeToken(tokenEndpoint: string, body: Record<string, string>): Promise<XaiTokens> {
    const answer = await this.postForm(this.requireTrustedXaiOAuthEndpoint(tokenEndpoint, 'token endpoint'), body);
    if (!answer.ok) {
      const failure = formatOAuthFailure('xAI OAuth token exchange', answer.status, answer.body);
      throw new Error([body.code, body.code_verifier].reduce(hideSecret, failure));
    }
    return parseTokenResponse(answer.body);
  }

  postForm(url: string, fields: Record<string, string>): Promise<JsonAnswer> {
    return this.fetchJson(url, {
      method: 'POST',
      headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
      body: new URLSearchParams(fields).toString(),
    });
  }

  /**
   * Ends with the login or after `requestTimeoutMs`, whichever comes first. The timeout starts
   * anew for each request and also covers the reading of the body.
   */
  async fetchJson(url: string, init: { method?: string; headers?: Record<string, string>; body?: string } = {}) {
    const response = await this.fetch(url, {
      ...init,
      headers: { Accept: 'application/json', ...init.headers },
      signal: AbortSignal.any([this.signal, AbortSignal.timeout(this.signIn.requestTimeoutMs)]),
    });
    // Text that is no JSON becomes null instead of an error, so an HTML error page still leaves
    // the status to report.
    return { ok: response.ok, status: response.status, body: parseJson(await response.text()) ?? null };
  }

  /** The discovery document and its service may only name hosts of xAI. */
  requireTrustedXaiOAuthEndpoint(text: string, label: string): string {
    const url = parseUrl(text);
    const { trustedHost } = this.signIn;
    // The dot in front matters: with `x.ai` as the trusted host, `auth.x.ai` passes, while
    // `notx.ai` and `x.ai.example` don't. Text that is no URL has no hostname and fails too.
    const isTrusted = url?.hostname === trustedHost || url?.hostname.endsWith(`.${trustedHost}`);
    if (url?.protocol !== 'https:' || !isTrusted) throw new Error(`The ${label} is not an address of xAI.`);
    return url.href;
  }
}

export const textAt = (body: unknown, name: string): string | undefined =>
  isRecord(body) ? textOrNothing(body[name]) : undefined;

/** Reads a field in seconds. Returns undefined unless it is a positive number. */
export const millisecondsAt = (body: unknown, name: string): number | undefined => {
  // For example, 0.02 gives 20, while the text "60" gives undefined.
  const value = isRecord(body) ? body[name] : undefined;
  return typeof value === 'number' && value > 0 ? value * 1_000 : undefined;
};

/**
 * Throws unless both tokens are there: without a refresh token the sign-in would end with the
 * first access token.
 */
export function parseTokenResponse(body: unknown): XaiTokens {
  const accessToken = textAt(body, 'access_token');
  if (!accessToken) throw new Error('xAI OAuth token response is missing access_token');
  const refreshToken = textAt(body, 'refresh_token');
  if (!refreshToken) {
    throw new Error(
      'xAI OAuth token response is missing refresh_token. Re-run the login; if the issue persists, the offline_access scope was likely rejected.',
    );
  }
  const lifetimeMs = millisecondsAt(body, 'expires_in');
  // An `expires_in` of 60 gives a time 60,000 ms from now. Otherwise the access token's own expiry
  // counts, and a 0 from there becomes undefined, so that unknown isn't taken for long expired.
  return {
    accessToken,
    refreshToken,
    idToken: textAt(body, 'id_token'),
    expiresAt: lifetimeMs ? Date.now() + lifetimeMs : jwtExpiry(accessToken) || undefined,
  };
}

/**
 * Without an id token the claims of the access token are tried. If that isn't a JWT, the fields
 * are simply undefined and the login still succeeds.
 */
export function resolveIdentity({ idToken, accessToken }: XaiTokens): XaiIdentity {
  const claims = decodeJwtPayload(idToken ?? accessToken);
  return { email: textAt(claims, 'email'), displayName: textAt(claims, 'name'), accountId: textAt(claims, 'sub') };
}

export function readOAuthError(body: unknown): { error?: string; description?: string } {
  return { error: textAt(body, 'error'), description: textAt(body, 'error_description') };
}

/**
 * Gives, for example, `xAI OAuth discovery failed (400): down`, with a description added in
 * brackets. A body without an `error` text leaves only the status.
 */
export function formatOAuthFailure(context: string, status: number, body: unknown): string {
  const { error, description } = readOAuthError(body);
  const reason = error ? `: ${error}${description ? ` (${description})` : ''}` : '';
  return `${context} failed (${status})${reason}`;
}

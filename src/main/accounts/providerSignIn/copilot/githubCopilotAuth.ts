import { setTimeout as sleep } from 'node:timers/promises';
import type { Fetch } from '@main/ground/fetchSecurely';
import type { ProviderSignIns } from '@shared/accounts/providerSignIn';
import { isRecord, parseJson } from '@shared/json';
import { COPILOT_EDITOR_HEADERS } from '@shared/providers/copilotHeaders';
import { AccountRefusedError } from '../../types';

export interface CopilotTokenAnswer {
  token: string;
  /** In milliseconds. */
  expiresAt: number;
  baseUrl: string;
}

export interface GithubCopilotAuthDeps {
  signIn: ProviderSignIns['copilot'];
  fetch: Fetch;
}

const REQUEST_TIMEOUT_MS = 30_000;
const DEFAULT_LIFETIME_MS = 30 * 60_000;
/** Smaller times are in seconds. */
const SMALLEST_MS_TIME = 10_000_000_000;
const DEVICE_CODE_GRANT = 'urn:ietf:params:oauth:grant-type:device_code';

const FORM_HEADERS = { Accept: 'application/json', 'Content-Type': 'application/x-www-form-urlencoded' };

/** Signs in to GitHub by a code that the user enters in their browser, and fetches tokens for the Copilot API. */
export class GithubCopilotAuth {
  constructor(private readonly deps: GithubCopilotAuthDeps) {}

  async requestDeviceCode() {
    const { clientId, scope, deviceCodeEndpoint } = this.deps.signIn;
    const response = await this.postForm(deviceCodeEndpoint, { client_id: clientId, scope });
    const text = await response.text();
    if (!response.ok) throw new Error(`Failed to request device code: HTTP ${response.status} - ${text}`);
    const { user_code, verification_uri, device_code, interval, expires_in } = readFields(text);
    if (!user_code || !verification_uri || !device_code) throw new Error(UNEXPECTED);
    return {
      userCode: String(user_code),
      verificationUri: String(verification_uri),
      deviceCode: String(device_code),
      interval: Number(interval) || 0,
      expiresIn: Number(expires_in) || 0,
    };
  }

  /** Waits until the user has entered the code. Both times are in seconds. Returns GitHub's token. */
  async pollForAccessToken(deviceCode: string, interval: number, expiresIn: number, signal: AbortSignal) {
    const { clientId, tokenEndpoint, minimumPollMs, slowDownMs } = this.deps.signIn;
    const form = { client_id: clientId, device_code: deviceCode, grant_type: DEVICE_CODE_GRANT };
    const pollMs = Math.max((interval || 0) * 1000, minimumPollMs);
    const deadline = Date.now() + expiresIn * 1000;
    while (Date.now() < deadline) {
      await sleep(pollMs, undefined, { signal });
      const answer = readFields(await (await this.postForm(tokenEndpoint, form, signal)).text());
      if (answer.access_token) return String(answer.access_token);
      if (answer.error === 'slow_down') await sleep(slowDownMs, undefined, { signal });
      else if (answer.error && answer.error !== 'authorization_pending') throw new Error(describeRefusal(answer));
    }
    throw new Error(EXPIRED);
  }

  async getGitHubUser(githubToken: string, signal?: AbortSignal): Promise<string> {
    const headers = { Authorization: `token ${githubToken}`, Accept: 'application/json', 'User-Agent': 'VudizIzad' };
    const response = await this.send(this.deps.signIn.userEndpoint, { headers }, signal);
    const text = await response.text();
    const { ok, status } = response;
    if (status === 401) throw new AccountRefusedError(`HTTP 401: ${text}`, 401);
    if (!ok) throw new Error(`HTTP ${status}: ${text}`);
    return String(readFields(text).login || 'unknown');
  }

  async getCopilotToken(githubToken: string, signal?: AbortSignal): Promise<CopilotTokenAnswer> {
    const { copilotTokenEndpoint, defaultApiBaseUrl } = this.deps.signIn;
    const headers = { Authorization: `Bearer ${githubToken}`, Accept: 'application/json', ...COPILOT_EDITOR_HEADERS };
    const response = await this.send(copilotTokenEndpoint, { headers }, signal);
    const text = await response.text();
    const { status } = response;
    if (status === 401)
      throw new AccountRefusedError('GitHub token is invalid or expired. Please re-authenticate.', 401);
    if (status === 403) throw new AccountRefusedError('You do not have an active GitHub Copilot subscription.', 403);
    if (!response.ok) throw new Error(`Failed to get Copilot token: HTTP ${status} - ${text}`);
    const { token, expires_at } = readFields(text);
    if (typeof token !== 'string' || !token) throw new Error(UNEXPECTED);
    const baseUrl = deriveCopilotApiBaseUrlFromToken(token) ?? defaultApiBaseUrl;
    console.log('[GithubCopilotAuth] resolved API base URL:', baseUrl);
    return { token, baseUrl, expiresAt: readExpiry(expires_at) };
  }

  private postForm(url: string, form: Record<string, string>, signal?: AbortSignal) {
    return this.send(url, { method: 'POST', headers: FORM_HEADERS, body: String(new URLSearchParams(form)) }, signal);
  }

  private send(url: string, init: RequestInit, signal?: AbortSignal): Promise<Response> {
    const timeout = AbortSignal.timeout(REQUEST_TIMEOUT_MS);
    return this.deps.fetch(url, { ...init, signal: signal ? AbortSignal.any([signal, timeout]) : timeout });
  }
}

function readFields(text: string): Record<string, unknown> {
  const answer = parseJson(text);
  if (!isRecord(answer)) throw new Error(UNEXPECTED);
  return answer;
}

const UNEXPECTED = 'GitHub did not answer as expected. Please try again.';
const EXPIRED = 'Device code expired. Please try again.';

function describeRefusal({ error, error_description: description }: Record<string, unknown>): string {
  if (error === 'expired_token') return EXPIRED;
  if (error === 'access_denied') return 'Authorization was denied by the user.';
  return `GitHub OAuth error: ${error} - ${description ?? ''}`;
}

function readExpiry(time: unknown): number {
  if (typeof time !== 'number' || !Number.isFinite(time)) return Date.now() + DEFAULT_LIFETIME_MS;
  return time > SMALLEST_MS_TIME ? time : time * 1000;
}

/** The token is a list of fields. One names the server that the user's subscription belongs to. */
export function deriveCopilotApiBaseUrlFromToken(token: string): string | undefined {
  const proxy = /(?:^|;)\s*proxy-ep=([^;\s]+)/i.exec(token.trim())?.[1];
  const host = proxy?.replace(/^https?:\/\//, '').replace(/^proxy\./i, 'api.');
  return host ? `https://${host}` : undefined;
}

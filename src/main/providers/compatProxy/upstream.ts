import type { Fetch } from '@main/ground/fetchSecurely';
import { ProviderName } from '@shared/providers';
import type { ToolCallExtras } from './ToolCallExtras';

/** The provider for requests that don't name one. */
export interface UpstreamConfig {
  baseURL: string;
  apiKey?: string;
  model: string;
  provider?: string;
}

export interface KeyRefresh {
  /** The new key, if there is one. */
  accessToken?: string;
  /** The sign-in may still be valid, but can't be checked now. */
  isTemporaryFailure?: boolean;
}

/** Renews an expired key. */
export type KeyRefresher = (currentKey: string | undefined) => Promise<KeyRefresh>;

/** What the routes to the provider share. */
export interface ProxyState {
  readonly fetch: Fetch;
  readonly extras: ToolCallExtras;
  /** By provider id. */
  readonly tokenRefreshers: Map<string, KeyRefresher>;
  upstreamConfig?: UpstreamConfig;
  lastProxyError: string | null;
  currentCoworkSessionId: string | null;
}

export const LOGIN_UNAVAILABLE = 'Login verification is temporarily unavailable. Please retry.';

type Renewal = 'renewed' | 'unavailable' | 'failed';

export const shouldRefreshProxyToken = (
  { tokenRefreshers }: ProxyState,
  { provider }: UpstreamConfig,
  status: number,
) => status === 401 && provider !== undefined && tokenRefreshers.has(provider);

/** Renews the key in the configuration that the request began with. Others may belong to another provider. */
export async function renewKey(state: ProxyState, upstream: UpstreamConfig, route: string): Promise<Renewal> {
  const provider = upstream.provider!;
  console.info(`[CoworkProxy] ${route}:`, provider, 'auth error, refreshing token and retrying...');
  try {
    const { accessToken, isTemporaryFailure } = await state.tokenRefreshers.get(provider)!(upstream.apiKey);
    if (accessToken) {
      upstream.apiKey = accessToken;
      return 'renewed';
    }
    if (isTemporaryFailure && provider === ProviderName.CrubelaiServer) return 'unavailable';
    throw new Error('there is no new key');
  } catch (error) {
    console.warn(`[CoworkProxy] ${route}:`, provider, 'token refresh failed:', error);
    return 'failed';
  }
}

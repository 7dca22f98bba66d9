import type { ApiRequestOptions } from '@shared/accounts/bridge';

export interface CopilotAccess {
  copilotToken: string;
  baseUrl: string;
}

/** Provides the short-lived token of the user's Copilot account. */
export interface CopilotTokens {
  getCurrentCopilotToken(): CopilotAccess | null;
  /** Throws if the user is not signed in to GitHub Copilot. */
  refreshCopilotTokenNow(): Promise<CopilotAccess>;
}

/** What other domains need of the user's sign-ins. */
export interface AccountAccess {
  /** Waits for a token refresh that is in progress. */
  waitForPendingTokenRefresh(): Promise<void>;
  getAccessToken(): string | null;
  getServerBaseUrl(): string | null;
  resolveCredentialRef(reference: string): string | null;
  hasOpenAICodexSignIn(): boolean;
  hasXaiOAuthCredential(): boolean;
  getOpenClawTokenProxyPort(): number | null;
  /** Replaces a credential reference by the key. Throws if the request is not allowed to use it. */
  injectProviderCredential(request: ApiRequestOptions): Record<string, string>;
  copilot: CopilotTokens;
}

/** What the sign-ins need of later domains. */
export interface AccountNeighbours {
  /** Never throws; the result contains errors. */
  syncOpenClawConfig(options: { reason: string }): Promise<unknown>;
}

export interface Accounts extends AccountAccess {
  /** Finishes a sign-in whose code comes by a link. */
  handleDeepLink(link: string): void;
}

export const SIGNED_OUT: AccountAccess = {
  waitForPendingTokenRefresh: async () => {},
  getAccessToken: () => null,
  getServerBaseUrl: () => null,
  resolveCredentialRef: () => null,
  hasOpenAICodexSignIn: () => false,
  hasXaiOAuthCredential: () => false,
  getOpenClawTokenProxyPort: () => null,
  injectProviderCredential({ headers, credentialRef }) {
    if (credentialRef) throw new Error('Coding Plan credential is unavailable.');
    return headers;
  },
  copilot: {
    getCurrentCopilotToken: () => null,
    refreshCopilotTokenNow: () => Promise.reject(new Error('Nobody is signed in to GitHub Copilot.')),
  },
};

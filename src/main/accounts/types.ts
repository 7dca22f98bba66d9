import type { ApiRequestOptions } from '@shared/accounts/bridge';

/** What other domains need of the user's sign-ins. */
export interface AccountAccess {
  /** Settles when no refresh of the account's token is under way. */
  waitForPendingTokenRefresh(): Promise<void>;
  getAccessToken(): string | null;
  getServerBaseUrl(): string | null;
  resolveCredentialRef(reference: string): string | null;
  hasOpenAICodexSignIn(): boolean;
  hasXaiOAuthCredential(): boolean;
  getOpenClawTokenProxyPort(): number | null;
  /** Puts the key that a reference names into the headers. Throws when this request may not have it. */
  injectProviderCredential(request: ApiRequestOptions): Record<string, string>;
  /** Throws when nobody is signed in to GitHub Copilot. */
  refreshCopilotToken(): Promise<string>;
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
  async refreshCopilotToken() {
    throw new Error('Nobody is signed in to GitHub Copilot.');
  },
};

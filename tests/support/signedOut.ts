/*
 * Answers as account access does when nobody is signed in: lookups give null or false, and a
 * refresh resolves with `NoTokens` after no attempt.
 */
import type { AccountAccess } from '@main/accounts/types';
import { AuthRefreshOutcome } from '@shared/accounts/session';

/** A user without any sign-in. */
export const SIGNED_OUT: AccountAccess = {
  waitForPendingTokenRefresh: async () => {},
  getAccessToken: () => null,
  refreshAccessToken: async reason => ({
    outcome: AuthRefreshOutcome.NoTokens,
    reason,
    durationMs: 0,
    joinedRequests: 0,
  }),
  getServerBaseUrl: () => null,
  resolveCredentialRef: () => null,
  hasOpenAICodexSignIn: () => false,
  hasXaiOAuthCredential: () => false,
  getOpenClawTokenProxyPort: () => null,
  copilot: {
    getCurrentCopilotToken: () => null,
    // Rejects, unlike the getter above, so a caller has to handle an error.
    refreshCopilotTokenNow: () => Promise.reject(new Error('Nobody is signed in to GitHub Copilot.')),
  },
};
